/*
 * Describes the arguments of the desktop tool as a JSON schema, with descriptions in the user's
 * language. All actions share one flat object, so the schema can demand no more than "action";
 * what else an action needs is checked when it runs, as when fill refuses a field without a ref.
 */
import { PATH_PARAMETER, URL_PARAMETER } from '../../agent/tools/parameters.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';

/**
 * The one list behind both the enum of the schema and the ActionName type, so a name added here
 * reaches both. The step "expect" is absent because it exists within a run and not as an action.
 */
export const ACTIONS = [
  'status',
  'open',
  'activate',
  'close_app',
  'apps',
  'snapshot',
  'find',
  'screenshot',
  'read',
  'click',
  'type',
  'fill',
  'press',
  'scroll',
  'wait',
  'run',
] as const;

export type ActionName = (typeof ACTIONS)[number];

/**
 * "observe" has no type because it takes false as well as words such as "full" and "none". The
 * items of "steps" declare url and path alone; "do" and the other step arguments pass without
 * being declared here.
 */
export function desktopParameters(t: Translate) {
  return {
    type: 'object',
    properties: {
      action: { type: 'string', enum: ACTIONS, description: t('desktopTool.paramAction') },
      app: { type: 'string', description: t('desktopTool.paramApp') },
      window: { type: 'string', description: t('desktopTool.paramWindow') },
      steps: {
        type: 'array',
        items: { type: 'object', properties: { url: URL_PARAMETER, path: PATH_PARAMETER } },
        description: t('desktopTool.paramSteps'),
      },
      ref: { type: 'string', description: t('desktopTool.paramRef') },
      role: { type: 'string', description: t('desktopTool.paramRole') },
      text: { type: 'string', description: t('desktopTool.paramText') },
      value: { type: 'string', description: t('desktopTool.paramValue') },
      key: { type: 'string', description: t('desktopTool.paramKey') },
      keys: { type: 'array', items: { type: 'string' }, description: t('desktopTool.paramKeys') },
      max_chars: { type: 'integer', description: t('desktopTool.paramMaxChars') },
      fields: {
        type: 'array',
        items: { type: 'object', properties: { ref: { type: 'string' }, value: { type: 'string' } } },
        description: t('desktopTool.paramFields'),
      },
      path: { ...PATH_PARAMETER, description: t('desktopTool.paramPath') },
      vision: { type: 'boolean', description: t('desktopTool.paramVision') },
      observe: { description: t('desktopTool.paramObserve') },
      diff: { type: 'boolean', description: t('desktopTool.paramDiff') },
      for: { type: 'string', description: t('desktopTool.paramFor') },
      timeout_ms: { type: 'integer', description: t('desktopTool.paramTimeout') },
      max: { type: 'integer', description: t('desktopTool.paramMax') },
      count: { type: 'integer', description: t('desktopTool.paramCount') },
      button: { type: 'string' },
      dy: { type: 'number' },
      dx: { type: 'number' },
    },
    required: ['action'],
  } as const;
}
