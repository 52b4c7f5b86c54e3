/** Writes each text on a line of its own to standard output. */
export function print(...lines: string[]): void {
  process.stdout.write(lines.map((line) => `${line}\n`).join(''));
}

/** Ends the process once its output has been taken: `process.exit` alone would cut off what a pipe has not read. */
export async function exitWhenDrained(status: number): Promise<never> {
  await Promise.all([process.stdout, process.stderr].map((stream) => new Promise((done) => stream.write('', done))));
  process.exit(status);
}

/** A failure that its message explains. It has no stack, so the fatal path prints the message alone. */
export function explained(message: string, cause: unknown): Error {
  return Object.assign(new Error(message, { cause }), { stack: '' });
}
