export const ASK_TIMEOUT = 'ASK_TIMEOUT';

/** A turn failed or fell silent. After a time-out, which has the code, it may still be running. */
export class AskError extends Error {
  readonly sid: string;
  readonly reqId: string;
  readonly code?: string;

  constructor(message: string, { sid, reqId }: { sid: string; reqId: string }, code?: string) {
    super(message);
    this.sid = sid;
    this.reqId = reqId;
    this.code = code;
  }
}
