/*
 * Defines the hooks tool, through which a model lists, inspects and changes the stored hooks. The
 * definition holds only the parameter schema and the wiring: a call opens the store for the given
 * paths and passes its arguments, with translator, runner and session, to handleHooksAction. The
 * store is looked up anew for each description of a change and each call.
 */
import { PATH_PARAMETER } from '../../agent/tools/parameters.ts';
import { defineTool, type Tool } from '../../agent/tools/tool.ts';
import { HOOK_ACTION_TYPES, HOOK_EVENT_NAMES } from '../../common/hook.ts';
import { type I18n, tEnglish } from '../../platform/foundation/i18n/i18n.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import { hookStoreForPaths } from './hook-store.ts';
import type { HookRunner } from './runners.ts';
import { CHANGING_ACTIONS, dangerOfAction, describeChange } from './tools/management.ts';

/**
 * Both are getters, so that a translator or runner which is set up or replaced after the tool was
 * made still counts at the next call. Either may be absent or give nothing.
 */
interface HooksToolOptions {
  getI18n?: () => I18n | null | undefined;
  getRunner?: () => HookRunner | null | undefined;
}

/**
 * CHANGING_ACTIONS is spread in, so an action added there is offered to the model as well.
 */
const ACTIONS = ['list', 'get', 'events', ...CHANGING_ACTIONS] as const;

export function createHooksTool(paths: Pick<Paths, 'web'>, { getI18n, getRunner }: HooksToolOptions = {}): Tool {
  const translator = () => getI18n?.()?.t ?? tEnglish;
  // Fixes the language of the tool and parameter descriptions at creation. The handler asks
  // translator() again, so its answers can follow a later change of language while these
  // descriptions cannot.
  const t = translator();
  return defineTool({
    name: 'hooks',
    description: t('hooks.toolDescription'),
    parameters: {
      type: 'object',
      properties: {
        action: { type: 'string', enum: ACTIONS, description: t('hooks.paramAction') },
        id: { type: 'string', description: t('hooks.paramId') },
        name: { type: 'string', description: t('hooks.paramName') },
        event: { type: 'string', enum: HOOK_EVENT_NAMES, description: t('hooks.paramEvent') },
        once: { type: 'boolean', description: t('hooks.paramOnce') },
        type: { type: 'string', enum: HOOK_ACTION_TYPES, description: t('hooks.paramType') },
        command: { type: 'string', maxLength: 16_384, description: t('hooks.paramCommand') },
        cwd: { ...PATH_PARAMETER, description: t('hooks.paramCwd') },
        network: { type: 'boolean', description: t('hooks.paramNetwork') },
        prompt: { type: 'string', description: t('hooks.paramPrompt') },
        inSession: { type: 'boolean', description: t('hooks.paramInSession') },
        title: { type: 'string', description: t('hooks.paramTitle') },
        body: { type: 'string', description: t('hooks.paramBody') },
        timeout: { type: 'integer', description: t('hooks.paramTimeout') },
        sessions: { type: 'array', items: { type: 'string' }, description: t('hooks.paramSessions') },
        channel: { type: 'string', description: t('hooks.paramChannel') },
        result: { type: 'string', enum: ['any', 'ok', 'error'], description: t('hooks.paramResult') },
        taskId: { type: 'string', description: t('hooks.paramTaskId') },
        cooldown: { type: 'integer', description: t('hooks.paramCooldown') },
        enabled: { type: 'boolean', description: t('hooks.paramEnabled') },
        sid: { type: 'string', description: t('hooks.paramSid') },
        format: { type: 'string', enum: ['text', 'json'], description: t('hooks.paramFormat') },
      },
      required: ['action'],
    },
    danger: dangerOfAction,
    describe: (args, translate) => describeChange('hooks', hookStoreForPaths(paths), args, translate),
    async handler(args, { logger, sessionId, structuredOutput: structured }) {
      // Imported inside the handler, so that making the tool does not itself load the code that
      // carries the actions out.
      const { handleHooksAction } = await import('./hook-actions.ts');
      const options = { t: translator(), runner: getRunner?.(), logger, source: 'tool', sessionId, structured };
      return handleHooksAction(hookStoreForPaths(paths), args.action, args, options);
    },
  });
}
