import { expect, test } from 'vitest'
import { desktopEntry } from './autostart-entry.ts'

test('the entry names the program so that any path survives', () => {
  expect(desktopEntry('Vesk Ai', String.raw`/opt/Мои "100%" $HOME\x/vesk`)).toBe([
    '[Desktop Entry]',
    'Type=Application',
    'Name=Vesk Ai',
    String.raw`Exec="/opt/Мои \\"100%%\\" \\$HOME\\\\x/vesk" --hidden`,
    'X-GNOME-Autostart-enabled=true',
    'NoDisplay=true',
    '',
  ].join('\n'))
})
