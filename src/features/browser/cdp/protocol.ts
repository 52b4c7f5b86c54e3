import type { Protocol } from 'devtools-protocol';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';

export type Command = keyof ProtocolMapping.Commands;
export type Params<C extends Command> = ProtocolMapping.Commands[C]['paramsType'][0];
export type Result<C extends Command> = ProtocolMapping.Commands[C]['returnType'];

export type EventName = keyof ProtocolMapping.Events;
/** An event's parameters, with the session of the tab or frame that it came from. */
export type EventOf<E extends EventName> = NonNullable<ProtocolMapping.Events[E][0]> & { sessionId?: string };

export interface Cancellable {
  signal?: AbortSignal;
}

/** The browser did not answer a command in time, but may have carried it out. */
export class CommandTimeout extends Error {}

/** Fails the way every cancelled browser operation does. */
export function checkAborted(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw new Error('aborted');
}

/** The page's own words for an exception that a script raised in it, without the lines that say where. */
export function pageError({ exception, text }: Protocol.Runtime.ExceptionDetails, fallback: string): Error {
  const [words] = exception?.description?.split(/\n +at /, 1) ?? [];
  return new Error(words || text || fallback);
}

/** Handles the failure of a command whose outcome changes nothing for the caller. */
export function ignore(): undefined {
  return undefined;
}
