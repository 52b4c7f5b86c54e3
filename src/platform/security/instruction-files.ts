/** The agent reads these at the start of every later conversation, whoever had them written. */
export const INSTRUCTION_FILE = /^(?:AGENTS|AGENTS\.override|CLAUDE|SKILL)\.md$/i;

/** Whether a command line has the name of such a file in it. */
export function namesInstructions(command: string): boolean {
  return /\b(?:AGENTS|CLAUDE|SKILL)\b[^/\s]*\.md\b/i.test(command);
}
