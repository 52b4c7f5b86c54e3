import { readFileSync } from 'node:fs';
import { assetFile } from '../../platform/foundation/install-tree.ts';

const sources = new Map<string, string>();

/**
 * The source of a function that runs inside a page. `asset` is the path under `src/` of a module whose only statement
 * is a default export of a function.
 */
export function pageFunction(asset: string): string {
  const source = sources.get(asset) ?? readFileSync(assetFile(asset), 'utf8').replace(/^export default /m, '');
  sources.set(asset, source);
  return source;
}

/** An expression that calls such a function. The argument goes in as a JSON literal, so no data can become code. */
export function pageScript(asset: string, argument: unknown = null): string {
  return `(${pageFunction(asset)})(${JSON.stringify(argument)})`;
}
