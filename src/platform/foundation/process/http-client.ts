import type { Dispatcher } from 'undici';

/** Where `fetch` looks for its connection pool; which of the two depends on the version of Node.js. */
const DISPATCHER_SLOTS = [Symbol.for('undici.globalDispatcher.1'), Symbol.for('undici.globalDispatcher.2')];

/** Routes this process's requests by the proxy variables, as if it had been started with them. False if it cannot. */
export function useEnvProxy(env: NodeJS.ProcessEnv): boolean {
  try {
    process.getBuiltinModule('node:http').setGlobalProxyFromEnv(env);
    return true;
  } catch {
    // A bad address must not stop the program, which is needed to correct it. The error would show its password.
    return false;
  }
}

function makePatient(): void {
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

/**
 * By default `fetch` gives up after five silent minutes, which a thinking model can exceed. Callers bring their own limits.
 * What `fetch` consists of takes Node.js long to load, and a process that never calls it does without.
 */
export function liftIdleTimeouts(): void {
  const { fetch } = globalThis;
  let isPatient = false;
  globalThis.fetch = (...request) => {
    if (!isPatient) makePatient();
    isPatient = true;
    return fetch(...request);
  };
}
