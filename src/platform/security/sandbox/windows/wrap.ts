import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { entryFile, PACKAGE_ROOT } from '../../../foundation/install-tree.ts';
import { resolveNodeBinary } from '../../../foundation/process/runtime-probe.ts';
import { type SandboxLaunch, withRunRoot } from '../launch.ts';
import { MXC_DIR } from './asset.ts';
import { mxcError } from './errors.ts';
import { killWindowsMxcTree } from './kill.ts';
import { realPath } from './paths.ts';
import { type MxcPlatform, probeWindowsMxc, runContainer } from './probe.ts';
import { buildMxcRequest, deniedPathsOf, type MxcCommand, type MxcRequest } from './request.ts';

const READY_MARKER = 'OSTREL_MXC_READY';

/** The platforms, by key, on which a container has been seen to start a program. */
const smokeTested = new Set<string>();

/** Prepares a command to run in a process container, under a runner that ends the container when this host goes. */
export function wrapWindowsMxcCommand(options: MxcCommand & { logsDir?: string }): SandboxLaunch {
  const { workspace, denyWrites = [], logsDir = '' } = options;
  if (options.network) throw mxcError('mxcNetwork');
  const denyReads = deniedPathsOf(options.denyReads);
  const platform = probeWindowsMxc({ env: options.env });
  // Inside the desktop host, this process's own executable would open a window and not run the script.
  const node = resolveNodeBinary() ?? process.execPath;
  const runner = entryFile('windows-mxc-runner');

  return withRunRoot('ostrel-mxc-', ({ root, tmp, dispose }) => {
    if (logsDir) mkdirSync(logsDir, { recursive: true });
    const writeRoots = options.writeRoots ?? [];
    const gitDirs = [workspace, ...writeRoots].map((dir) => join(dir, '.git')).filter((dir) => existsSync(dir));
    // The runner stays outside the container, so nothing inside may change it or a module that it loads.
    const runnerCode = runner.endsWith('.ts') ? join(PACKAGE_ROOT, 'src') : dirname(runner);
    const request = buildMxcRequest({
      ...options,
      workspace: realPath(workspace),
      cwd: realPath(options.cwd || workspace),
      tmp: realPath(tmp),
      policyRoot: realPath(root),
      writeRoots: realPaths(writeRoots),
      denyReads: realPaths(denyReads),
      denyWrites: realPaths([...denyWrites, logsDir, ...gitDirs, MXC_DIR, runnerCode, node]),
    });
    const file = join(root, 'request.json');
    smokeTest(platform, request, file);
    writeRequest(file, request);
    return {
      argv: [node, runner, platform.binary, file],
      // Never the workspace, where Windows would look for libraries. The command's own directory is in the request.
      cwd: dirname(platform.binary),
      env: { ...platform.hostEnv, OSTREL_HOST_PID: String(process.pid) },
      tmp,
      dispose,
      kind: 'mxc',
      kill: killWindowsMxcTree,
    };
  });
}

/** A remote shell or a service session passes the probe and still cannot start a program in a container. */
function smokeTest(platform: MxcPlatform, request: MxcRequest, file: string): void {
  if (smokeTested.has(platform.key)) return;
  const commandLine = `"${platform.hostEnv.ComSpec}" /d /c "echo ${READY_MARKER}"`;
  writeRequest(file, { ...request, process: { ...request.process, commandLine, timeout: 5000 } });
  if (!runContainer(platform, file, 128 * 1024)?.includes(READY_MARKER)) throw mxcError('mxcDesktop');
  smokeTested.add(platform.key);
}

function writeRequest(file: string, request: MxcRequest): void {
  writeFileSync(file, JSON.stringify(request), { mode: 0o600 });
}

function realPaths(paths: readonly string[]): string[] {
  return paths.filter(Boolean).map(realPath);
}
