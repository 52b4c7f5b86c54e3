// The server's browser takes its screenshot after the run has answered, so the windows have to outlast the run.

const VERIFY_DEFER_CLOSE_MS = 30_000;

let pendingVerifyClose: { token: string; close(): void; timer: ReturnType<typeof setTimeout> } | null = null;

/** Gives the token that runs `close`. Unasked, it runs after a while, or when the next run's close takes its place. */
export function armVerifyClose(close: () => void): string {
  if (pendingVerifyClose) runVerifyClose(pendingVerifyClose.token);
  const token = `vc${Date.now().toString(36)}${Math.random().toString(36).slice(2, 6)}`;
  pendingVerifyClose = { token, close, timer: setTimeout(() => runVerifyClose(token), VERIFY_DEFER_CLOSE_MS) };
  return token;
}

/** False when that close is not the one that is pending. */
export function runVerifyClose(token: string): boolean {
  if (pendingVerifyClose?.token !== token) return false;
  const { close, timer } = pendingVerifyClose;
  pendingVerifyClose = null;
  clearTimeout(timer);
  close();
  return true;
}
