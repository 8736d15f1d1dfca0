/** What is answered in the terminal, without a window; null for a launch like any other. */
export function terminalAnswer(words: readonly string[], version: string): string | null {
  if (words.includes('--version')) return `DUDAriva ${version}`;
  return words.includes('--help') ? help(version) : null;
}

const help = (version: string): string =>
  `DUDAriva ${version}: official nautical charts, for situational awareness only.

DUDAriva [SWITCHES] [GPX FILE OR CHART LINK]

  --user-data-dir=FOLDER  keeps charts, marks and settings in this folder
  --smoke                 looks at its own pages, and says whether they are whole
  --verify                looks at its chart store
  --position              says which position it gets
  --version               says its version
  --help                  says this`;
