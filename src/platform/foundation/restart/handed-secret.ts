// A secret goes from a host to its successor through pipes. In the environment it would stay readable for as long as
// the successor lives, to `ps` and so to the agent, which may run that unasked.
import { text } from 'node:stream/consumers';

/** Set for a successor whose standard input holds a secret. */
export const SECRET_ON_INPUT = 'OSTREL_SECRET_ON_STDIN';

/** All of standard input, once it has ended. */
export function readInput(): Promise<string> {
  // A broken pipe says the same as one that was closed empty.
  return text(process.stdin).catch(() => '');
}

/** What the host before this one handed over; empty on an ordinary start. */
export async function takeHandedSecret(): Promise<string> {
  if (!process.env[SECRET_ON_INPUT]) return '';
  delete process.env[SECRET_ON_INPUT];
  return readInput();
}
