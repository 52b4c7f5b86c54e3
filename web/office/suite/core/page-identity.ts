import type { AppId } from '../contract.ts';

const { dataset } = globalThis.document?.documentElement ?? { dataset: {} as DOMStringMap };

/** The app whose page this is. */
export const APP_ID = (dataset.app ?? 'mellori') as AppId;
export const APP_NAME = dataset.appName ?? 'Mellori';
