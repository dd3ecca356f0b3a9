export const HIDDEN_FLAG = '--hidden'

export function desktopEntry(name: string, program: string): string {
  return [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${name}`,
    `Exec=${quoteExec(program)} ${HIDDEN_FLAG}`,
    'X-GNOME-Autostart-enabled=true',
    'NoDisplay=true',
    '',
  ].join('\n')
}

/** Quoted as an argument first, then escaped as a value: so a backslash stands there four times. */
function quoteExec(path: string): string {
  const quoted = `"${path.replace(/["`$\\]/g, String.raw`\$&`)}"`
  return quoted.replaceAll('\\', '\\\\').replaceAll('%', '%%')
}
