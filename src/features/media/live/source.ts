export interface Frame {
  /** One whole image. */
  data: Buffer;
  mime: string;
}

export type StopReason = 'ended' | 'stopped' | 'timeout' | 'error' | 'exit';

/** What a source reports to. Whatever it reports after the end is ignored. */
export interface Sink {
  /** The source has shown that it works, even if no frame is complete yet. */
  alive(): void;
  frame(frame: Frame): void;
  end(reason: StopReason, detail?: string): void;
}

/** A running source of frames. It reports nothing before its starter has returned. */
export interface Source {
  pid: number | null;
  terminate(signal: NodeJS.Signals): void;
  /** What is known about why it has produced nothing. */
  diagnosis(): string;
}

export class SandboxUnavailableError extends Error {
  constructor() {
    super('sandbox unavailable');
  }
}
