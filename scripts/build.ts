// Builds the named parts (all of them without a name) into dist/. With --clean, dist/ is emptied first.
import { rmSync } from 'node:fs';
import { parseArgs } from 'node:util';
import { writePinyinTable } from './build/pinyin-table.ts';
import { DIST } from './build/tree.ts';

const PARTS: Record<string, () => Promise<void>> = {
  node: async () => (await import('./build/node.ts')).buildNode(),
  types: async () => (await import('./build/types.ts')).buildTypes(),
  web: async () => (await import('./build/web.ts')).buildWeb(),
  apps: async () => (await import('./build/apps.ts')).buildApps(),
  libs: async () => (await import('./build/libs.ts')).buildLibs(),
  office: async () => (await import('./build/office.ts')).buildOffice(),
  notices: async () => (await import('./build/notices.ts')).buildNotices(),
};

async function buildPart(name: string): Promise<void> {
  const build = PARTS[name];
  if (!build) throw new Error(`There is no part "${name}"; the parts are ${Object.keys(PARTS).join(', ')}.`);
  const start = performance.now();
  await build();
  console.log(`Built ${name} in ${((performance.now() - start) / 1000).toFixed(1)} s`);
}

const { values, positionals } = parseArgs({ allowPositionals: true, options: { clean: { type: 'boolean' } } });

// Under a test runner this would otherwise be "test", and the components would be compiled for development.
process.env.NODE_ENV = 'production';
if (values.clean) rmSync(DIST, { recursive: true, force: true });
writePinyinTable();
await Promise.all((positionals.length > 0 ? positionals : Object.keys(PARTS)).map(buildPart));
