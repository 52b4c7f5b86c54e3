import type { Shell } from './shell.ts';

const REFRESH_RPC_MS = 60_000;

/** Asks every provider for its models, and tells the user the outcome. The new list comes by the server's broadcast. */
export function refreshModels({ os, t, request, attempt, notifySuccess }: Shell): Promise<void> {
  return attempt(async () => {
    const { changed, errors } = await request('models_refresh', {}, { timeoutMs: REFRESH_RPC_MS });
    const failures = Object.entries(errors).map(([provider, reason]) => `${provider}: ${reason}`);
    if (failures.length > 0) os.notify(t('modelsRefreshPartial'), failures.join('\n'), { type: 'warn' });
    else if (changed) notifySuccess(t('modelsRefreshed'));
  });
}
