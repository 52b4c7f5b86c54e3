import { readdirSync } from 'node:fs';
import { join } from 'node:path';

interface WalkOptions {
  /** Leaves out files and folders by name. */
  skip?: (name: string) => boolean;
  /** Hears of each folder that could not be read; the walk goes on without it. */
  onError?: (error: unknown) => void;
}

/** The regular files below `root` as relative paths with "/", depth first. Links are neither followed nor listed. */
export function* walkFiles(root: string, options: WalkOptions = {}, folder = ''): Generator<string> {
  try {
    for (const entry of readdirSync(join(root, folder), { withFileTypes: true })) {
      if (options.skip?.(entry.name)) continue;
      const path = folder ? `${folder}/${entry.name}` : entry.name;
      if (entry.isDirectory()) yield* walkFiles(root, options, path);
      else if (entry.isFile()) yield path;
    }
  } catch (error) {
    options.onError?.(error);
  }
}
