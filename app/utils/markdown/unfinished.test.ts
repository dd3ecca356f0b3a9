/*
 * Each pair holds a text cut off while it is being written and what `showableText` makes of it.
 * Open marks are closed, as in `**bold wor**`, or what can't show yet is left out, as with half a
 * formula or table row. Other pairs guard against doing too much: `2 * 3` and the price in `it
 * costs $5 and` come back unchanged.
 */
import { expect, test } from 'vitest'
import { showableText } from './unfinished'

test.each([
  ['words', 'words'],
  ['some **bold wor', 'some **bold wor**'],
  ['some **bold words*', 'some **bold words**'],
  ['some **', 'some '],
  ['**a *b', '**a *b***'],
  ['2 * 3', '2 * 3'],
  ['call `read', 'call `read`'],
  ['call `', 'call '],
  ['see [the gui', 'see the gui'],
  ['see [the guide](https://exam', 'see the guide'],
  ['see [the guide](https://example.com/a_(b)', 'see the guide'],
  ['see [the guide](https://example.com) a', 'see [the guide](https://example.com) a'],
  ['known [1', 'known '],
  ['known [1]', 'known [1]'],
  ['a picture ![of a', 'a picture '],
  ['so $x^2 +', 'so '],
  ['so $x^2$ is', 'so $x^2$ is'],
  ['so $2 \\cdot 3', 'so '],
  ['it costs $5 and', 'it costs $5 and'],
  ['it costs $5, not **$', 'it costs $5, not '],
  ['so \\(a', 'so '],
  ['Options:\n-', 'Options:\n'],
  ['Options:\n- a', 'Options:\n- a'],
  ['Then\n\\[\nx\n\ny', 'Then\n'],
  ['```js\na\n``', '```js\na\n'],
  ['```js\n**a', '```js\n**a'],
  ['Rows:\n| a | b |\n', 'Rows:\n'],
  ['Rows:\n| a | b |\n|--', 'Rows:\n'],
  ['Code:\n```j', 'Code:\n'],
  ['- [x', '- '],
  ['| a | b |\n|--|--|\n| 1', '| a | b |\n|--|--|\n'],
  ['| a | b |\n|--|--|\n| 1 | 2 |\n', '| a | b |\n|--|--|\n| 1 | 2 |\n'],
])('%j shows as %j', (text, shown) => {
  expect(showableText(text)).toBe(shown)
})
