import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { errorTrace } from '../../../common/errors.ts';
import { asRecord } from '../../../common/json.ts';
import { createService } from './sdk.ts';

/** Hands an app's `service.js` the SDK, so that the script needs no path into this program. */
async function run(script: string | undefined): Promise<void> {
  if (!script) return quit('missing service.js path');
  const module = asRecord(await import(/* @vite-ignore */ pathToFileURL(resolve(script)).href));
  const entry = [module.default, module.start].find((exported) => typeof exported === 'function');
  if (!entry) return quit('service must export default async function({ createService }) or start');
  await entry({ createService });
}

function quit(reason: string): void {
  process.stderr.write(`${reason}\n`, () => process.exit(1));
}

run(process.argv[2]).catch((error: unknown) => quit(errorTrace(error)));
