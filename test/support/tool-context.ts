/*
 * Builds the context that tools run in from real parts, with a temporary home, a silent logger and
 * a scripted user, and can send calls through the real tool pipeline. The setup is merged into the
 * configuration first, then the security policy and the context are made from that result.
 * Approval questions collect in one array that the test can inspect afterwards.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { createToolContext, type ToolContextOptions } from '../../src/agent/tools/context.ts';
import type { ConfirmOptions } from '../../src/platform/foundation/turn/handlers.ts';
import { runToolCall } from '../../src/agent/tools/pipeline.ts';
import { ToolRegistry } from '../../src/agent/tools/registry.ts';
import type { Tool } from '../../src/agent/tools/tool.ts';
import type { Config } from '../../src/common/config.ts';
import type { ApprovalAnswer } from '../../src/common/interaction.ts';
import { deepMerge, type DeepPartial } from '../../src/common/json.ts';
import { withDefaults } from '../../src/platform/foundation/config/defaults.ts';
import { createI18n } from '../../src/platform/foundation/i18n/i18n.ts';
import { NullLogger } from '../../src/platform/foundation/log/logger.ts';
import { ensurePaths, getPaths } from '../../src/platform/foundation/paths.ts';
import { createSecurity } from '../../src/platform/security/policy.ts';
import { tempHome, writeTree } from './home.ts';

export interface ToolSetup extends Partial<ToolContextOptions> {
  /** Laid over the default configuration. */
  config?: DeepPartial<Config>;
  /** What the workspace holds. */
  files?: Record<string, string | Uint8Array>;
  /** The user's answer to every approval question. A refusal by default. */
  answer?: ApprovalAnswer;
}

/** A real context, with the real security policy, on a fresh home that has a workspace in it. */
export function toolContext({ config: overrides = {}, files = {}, answer = false, ...members }: ToolSetup = {}) {
  const home = tempHome();
  const workspace = join(home.dir, 'workspace');
  mkdirSync(workspace);
  writeTree(workspace, files);
  const paths = getPaths();
  ensurePaths(paths);

  // The overrides come second, so a test can even name another workspace root. In that case
  // `files` still go to the directory made above.
  const config = withDefaults(deepMerge({ security: { workspaceRoot: workspace } }, overrides));
  const i18n = members.i18n ?? createI18n('en');
  const questions: ({ text: string } & ConfirmOptions)[] = [];
  const ctx = createToolContext({
    security: createSecurity({ ...config, i18n, ostrelHome: paths.root }),
    logger: new NullLogger(),
    i18n,
    // The same object is returned on every call and also to the test, so a change made to it later
    // is seen by the context.
    getConfig: () => config,
    getPaths: () => paths,
    sessionId: 'sess_test',
    channel: 'cli',
    // Every question gets the same answer and is recorded with its options. As `members` is spread
    // after this, a test that brings its own `confirm` replaces it, and `questions` then stays
    // empty.
    confirm(text, options) {
      questions.push({ text, ...options });
      return answer;
    },
    ...members,
  });
  return { ctx, t: ctx.t, config, paths, home: home.dir, workspace, questions };
}

/** A {@link toolContext} whose `run` takes a call through the whole pipeline: schema, approval and handler. */
export function toolBench(tools: Iterable<Tool>, setup?: ToolSetup) {
  const bench = toolContext(setup);
  const registry = new ToolRegistry().registerAll(tools);
  let calls = 0;

  async function run(name: string, args: object = {}) {
    // The ids run `call_1`, `call_2` and so on within one bench, so calls can be told apart.
    const { content, meta } = await runToolCall({ id: `call_${++calls}`, name, arguments: args }, registry, bench.ctx);
    // `meta` is spread first so that it cannot hide the content, and a missing `isError` reads as
    // false.
    return { ...meta, content, isError: meta.isError ?? false };
  }
  return { ...bench, registry, run };
}
