import { PATH_PARAMETER } from '../../agent/tools/parameters.ts';
import { defineTool } from '../../agent/tools/tool.ts';
import { asText, type JsonObject } from '../../common/json.ts';
import { preview } from '../../common/shorten.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
import type { JobManager } from './jobs.ts';

declare module '../../agent/tools/context.ts' {
  interface ToolContext {
    /** Where `exec` keeps its background jobs; `sharedJobs` when absent. */
    jobs?: JobManager;
    /** Whose runs count together when the sandbox blocks them, for callers without a session. */
    sandboxKey?: string;
  }
}

/** The command, or what is done to a background job. */
function subjectOf({ command, action, job_id }: JsonObject): string {
  return asText(command) || [action, job_id].map(asText).filter(Boolean).join(' ');
}

const title = (args: JsonObject, t: Translate) => t('tools.describeExec', { command: subjectOf(args) });

defineTraits('exec', {
  title,
  describe: title,
  view: (args) => ({ preview: preview(subjectOf(args), Infinity) }),
  approval: 'command',
  logged: { command: 200, env: 'nothing' },
});

/** Whether a call starts a command, as opposed to looking after a job. */
function isExecRun({ action }: { action?: string }): boolean {
  return !action || action === 'run';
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
