import { isExecRun } from '../../agent/tools/approval.ts';
import { PATH_PARAMETER } from '../../agent/tools/parameters.ts';
import { defineTool } from '../../agent/tools/tool.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import type { JobManager } from './jobs.ts';

declare module '../../agent/tools/context.ts' {
  interface ToolContext {
    /** Where `exec` keeps its background jobs; `sharedJobs` when absent. */
    jobs?: JobManager;
    /** Whose runs count together when the sandbox blocks them, for callers without a session. */
    sandboxKey?: string;
  }
}

export const createExecTool = (t: Translate) =>
  defineTool({
    name: 'exec',
    description: t('builtin.execDescription'),
    parameters: {
      type: 'object',
      properties: {
        action: {
          type: 'string',
          enum: ['run', 'status', 'wait', 'kill', 'list'],
          description: t('builtin.execActionDescription'),
        },
        command: { type: 'string', maxLength: 16_384, description: t('builtin.commandDescription') },
        cwd: { ...PATH_PARAMETER, description: t('builtin.cwdDescription') },
        timeout: { type: 'integer', description: t('builtin.timeoutDescription') },
        env: { type: 'object', description: t('builtin.envDescription') },
        background: { type: 'boolean', description: t('builtin.backgroundDescription') },
        notify: { type: 'boolean', description: t('builtin.execNotifyDescription') },
        watchdog: { type: 'integer', description: t('builtin.execWatchdogDescription') },
        job_id: { type: 'string', description: t('builtin.jobIdDescription') },
      },
      required: [],
    },
    // The other actions only touch jobs that an approved run started.
    danger: (args) => (isExecRun(args) ? 'confirm' : 'safe'),
    exclusive: true,
    handler: async (args, ctx) =>
      isExecRun(args)
        ? (await import('./run/run.ts')).execRun(args, ctx)
        : (await import('./job-actions.ts')).actOnJobs(args, ctx),
  });
