import { existsSync } from 'node:fs';
import { basename, join } from 'node:path';
import { isInside, realOrSame } from '../../../platform/security/canonical-path.ts';

/** Whether the text can only name a folder directly in the market directory. */
export function validMivoMarketId(id: string): boolean {
  return (
    id !== '' && id !== '.' && id === id.trim() && !/\.\.|[/\\]/.test(id) && !id.includes('\0') && id === basename(id)
  );
}

/** The real folder of an installed market app, for its removal. A link that leads out of the directory is invalid. */
export function locateMivoDir(mivosDir: string, marketId: string): { dir: string } | { error: 'missing' | 'invalid' } {
  if (!existsSync(mivosDir)) return { error: 'missing' };
  const root = realOrSame(mivosDir);
  const named = join(root, marketId);
  const isBelow = (path: string) => path !== root && isInside(path, root);
  if (!isBelow(named)) return { error: 'invalid' };
  if (!existsSync(named)) return { error: 'missing' };
  const dir = realOrSame(named);
  return isBelow(dir) ? { dir } : { error: 'invalid' };
}
