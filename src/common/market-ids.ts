/** An app installed from the market is stored under its market id and runs under that id with this prefix. */
export const MIVO_RUNTIME_PREFIX = 'mivo.';

export function toMivoRuntimeId(marketId: string): string {
  return MIVO_RUNTIME_PREFIX + marketId;
}

export function isMivoRuntimeId(id: string | null | undefined): boolean {
  return id?.startsWith(MIVO_RUNTIME_PREFIX) ?? false;
}

export function toMarketId(runtimeId: string | null | undefined): string {
  const id = runtimeId ?? '';
  return isMivoRuntimeId(id) ? id.slice(MIVO_RUNTIME_PREFIX.length) : id;
}

/** Whether the id is closed to the user's own apps, because an app from the market could run under it. */
export function isReservedAppId(id: string | null | undefined): boolean {
  return isMivoRuntimeId(id);
}
