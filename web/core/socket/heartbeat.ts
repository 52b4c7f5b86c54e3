const QUIET_MS = 15_000;
const PATIENCE_MS = 4_000;

/** The server knows no such op and says so, which is as good an answer as any. */
const PING = JSON.stringify({ op: 'ping' });

export interface Heartbeat {
  /** Something has arrived. */
  heard(): void;
  /** Asks for a sign of life now. */
  check(): void;
  stop(): void;
}

/** Calls `onSilence` when the other end has gone without a word, as it does after a sleep or a change of network. */
export function watchHeartbeat(socket: Pick<WebSocket, 'send'>, onSilence: () => void): Heartbeat {
  let timer = setTimeout(check, QUIET_MS);

  function wait(next: () => void, ms: number): void {
    clearTimeout(timer);
    timer = setTimeout(next, ms);
  }

  function check(): void {
    socket.send(PING);
    wait(checkAgain, PATIENCE_MS);
  }

  /** A page that was suspended, or busy, finds the time up before it has read the answer. */
  function checkAgain(): void {
    socket.send(PING);
    wait(onSilence, PATIENCE_MS);
  }

  return { check, heard: () => wait(check, QUIET_MS), stop: () => clearTimeout(timer) };
}
