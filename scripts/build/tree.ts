/*
 * Fixes the root and output folders, whatever the working directory.
 */
import { join, resolve } from 'node:path';

export const ROOT = resolve(import.meta.dirname, '../..');
export const DIST = join(ROOT, 'dist');
export const WEB_OUT = join(DIST, 'web');
