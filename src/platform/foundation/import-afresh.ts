import { realpathSync } from 'node:fs';
import { createRequire } from 'node:module';
import { pathToFileURL } from 'node:url';
import { asRecord, type JsonObject } from '../../common/json.ts';

let loads = 0;

/** A user's module, evaluated anew past both module caches: an edit takes effect, and no earlier state lives on. */
export async function importAfresh(file: string): Promise<JsonObject> {
  const real = realpathSync(file);
  delete createRequire(real).cache[real];
  return asRecord(await import(/* @vite-ignore */ `${pathToFileURL(real).href}?load=${++loads}`));
}
