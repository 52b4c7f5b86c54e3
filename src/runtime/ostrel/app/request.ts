import type { ToolContext } from '../../../agent/tools/context.ts';
import { fail, type ToolResult } from '../../../agent/tools/result.ts';
import type { AppRecord } from '../../../features/app-package/discovery.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { Paths } from '../../../platform/foundation/paths.ts';
import type { HarnessHooks } from '../../harness/options.ts';

/** One `app` command. */
export interface AppRequest {
  /** What follows the subcommand. */
  words: string[];
  /** As they are on disk now. */
  apps: readonly AppRecord[];
  paths: Paths;
  hooks: HarnessHooks;
  t: Translate;
  ctx: ToolContext;
}

type Answer = ToolResult | Promise<ToolResult>;

export type AppAction = (request: AppRequest) => Answer;

/** Runs `use` on the app of that runtime id, or says that there is none. */
export function withApp({ apps, t }: AppRequest, name: string | undefined, use: (app: AppRecord) => Answer): Answer {
  if (!name) return fail(t('ostrel.appUsage'));
  const app = apps.find((candidate) => candidate.name === name);
  return app ? use(app) : fail(t('ostrel.appNotFound', { name }));
}
