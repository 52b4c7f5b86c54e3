import type { Heard } from './transcript.ts';

/** What turns speech into text for a voice session: the server's relay, or the browser itself. */
export interface Recognizer {
  /** Begins, or after a drop begins again. False when it was refused. */
  start(): Promise<boolean>;
  /** Absent when the recogniser listens to the microphone by itself. */
  sendChunk?(base64: string): void;
  pause?(): void;
  resume?(): void;
  /** Asks for the last results; `onStopped` follows them. */
  finish(): void;
  /** Ends at once. No event follows. */
  dispose(): void;
}

export interface RecognizerEvents {
  partial(heard: Heard): void;
  final(heard: Heard): void;
  /** Recognition is over, whether or not that was asked for. `error` is there when it failed. */
  onStopped(error?: string): void;
  /** The server is gone, and there is no use in starting again. */
  onDisconnected(): void;
}
