/** Whether, within the time, the shell has booted and has heard of the app. */
export default async function waitUntilReady({ app, timeoutMs }) {
  const deadline = Date.now() + timeoutMs;
  const isReady = () =>
    globalThis.__ostrelBooted === true &&
    typeof globalThis.__ostrelVerify === 'function' &&
    (globalThis.__ostrelHasApp?.(app) ?? true);
  while (!isReady() && Date.now() < deadline) await new Promise((resolve) => setTimeout(resolve, 60));
  return isReady();
}
