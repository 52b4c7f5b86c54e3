import { errorTrace } from '../../common/errors.ts';
import { getPaths } from '../../platform/foundation/paths.ts';
import { desktopHostPaths } from '../../platform/llm/gateway/desktop-profile.ts';
import { exitWhenDrained } from '../cli/output.ts';
import { dropEnvApiKey, patchProcessPath } from './launch/environment.ts';
import { claimInstance } from './launch/instance.ts';

async function main(): Promise<void> {
  process.env.OSTREL_DESKTOP = '1';
  const pathPatch = patchProcessPath();
  dropEnvApiKey();

  const paths = desktopHostPaths(getPaths());
  // Before anything is read or written: a second launch must leave the files of the first alone.
  const instance = await claimInstance(paths.root, process.argv.slice(2));
  if (!instance) return;
  const { runDesktop } = await import('./host.ts');
  try {
    await runDesktop({ paths, instance, pathPatch });
  } catch (error) {
    instance.release();
    throw error;
  }
}

// Not awaited at the top level: the chunks that load on demand import from this one, and would wait for it.
main().catch((error: unknown) => {
  console.error(`ostrel: ${errorTrace(error)}`);
  return exitWhenDrained(1);
});
