import { escapeRegExp } from '../../common/glob.ts';

/** The agent reads these at the start of every later conversation, whoever had them written. */
export const INSTRUCTION_FILE = /^(?:AGENTS|AGENTS\.override|CLAUDE|SKILL)\.md$/i;

/** Matches a project's instructions in a directory, also those yet to be made, in a form that needs no flags. */
export function instructionsIn(dir: string): RegExp {
  const names = ['AGENTS', String.raw`AGENTS\.override`, 'CLAUDE'].map((name) =>
    name.replace(/[a-z]/gi, (letter) => `[${letter.toUpperCase()}${letter.toLowerCase()}]`),
  );
  return new RegExp(String.raw`^${escapeRegExp(dir)}/(${names.join('|')})\.[Mm][Dd]$`);
}

/** Whether a command line has the name of such a file in it. */
export function namesInstructions(command: string): boolean {
  return /\b(?:AGENTS|CLAUDE|SKILL)\b[^/\s]*\.md\b/i.test(command);
}
