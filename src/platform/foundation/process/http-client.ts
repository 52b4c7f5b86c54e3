import http from 'node:http';
import type { Dispatcher } from 'undici';

/** Where `fetch` looks for its connection pool; which of the two depends on the version of Node.js. */
const DISPATCHER_SLOTS = [Symbol.for('undici.globalDispatcher.1'), Symbol.for('undici.globalDispatcher.2')];

/** Routes this process's requests by the proxy variables, as if it had been started with them. False if it cannot. */
export function useEnvProxy(env: NodeJS.ProcessEnv): boolean {
  try {
    http.setGlobalProxyFromEnv(env);
    return true;
  } catch {
    // A bad address must not stop the program, which is needed to correct it. The error would show its password.
    return false;
  }
}

/** By default `fetch` gives up after five silent minutes, which a thinking model can exceed. Callers bring their own limits. */
export function liftIdleTimeouts(): void {
  // The pool is made when any part of `fetch` is first used.
  Response.error();
  for (const slot of DISPATCHER_SLOTS) {
    const pool: Dispatcher | undefined = Reflect.get(globalThis, slot);
    const patient = pool?.compose(
      (dispatch) => (options, handler) => dispatch({ ...options, headersTimeout: 0, bodyTimeout: 0 }, handler),
    );
    if (patient) Reflect.set(globalThis, slot, patient);
  }
}
