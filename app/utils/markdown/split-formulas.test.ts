/*
 * Compares the pieces of `splitFormulas` in a short form: formulas in angle brackets, texts bare,
 * and `undefined` where the markup holds no formula.
 */
import { expect, test } from 'vitest'
import { splitFormulas } from './split-formulas'

const shown = (markup: string) => splitFormulas(markup)?.map(({ formula, text }) => (formula ? `<${text}>` : text))

test.each([
  ['площадь $$S = \\pi r^2$$ круга', ['площадь', '<S = \\pi r^2>', 'круга']],
  ['$$a$$ \\(b\\)', ['<a>', '<b>']],
  ['\\[\\frac{a}{b}\\]', ['<\\frac{a}{b}>']],
  ['$$\\text{a: b}$$', ['<\\text{a: b}>']],
  ['от $$5 до &lt;b&gt; и $$x$$', ['от $$5 до &lt;b&gt; и', '<x>']],
  ['просто текст', undefined],
  ['$$не закрыто', undefined],
])('%s', (markup, pieces) => {
  expect(shown(markup)).toEqual(pieces)
})
