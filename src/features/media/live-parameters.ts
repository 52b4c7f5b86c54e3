/*
 * Builds the JSON Schema of the live tool's arguments, with descriptions from the given
 * translator, and derives the argument type from that same schema. The `as const` keeps the enum
 * words as literals, so the type knows the exact actions, and a table keyed by them must cover
 * each one to compile.
 */
import type { ArgsOf } from '../../agent/tools/parameters.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';

export const liveParameters = (t: Translate) =>
  ({
    type: 'object',
    properties: {
      action: {
        type: 'string',
        enum: ['start', 'stop', 'status', 'list', 'devices'],
        description: t('liveTool.paramAction'),
      },
      source: {
        type: 'string',
        enum: ['screen', 'media', 'file', 'fetch', 'cmd', 'mcp'],
        description: t('liveTool.paramSource'),
      },
      input: { type: 'string', description: t('liveTool.paramInput') },
      format: { type: 'string', description: t('liveTool.paramFormat') },
      args: { type: 'object', description: t('liveTool.paramArgs') },
      stream: { type: 'boolean', description: t('liveTool.paramStream') },
      fps: { type: 'integer', description: t('liveTool.paramFps') },
      scale: { type: 'string', description: t('liveTool.paramScale') },
      quality: { type: 'integer', description: t('liveTool.paramQuality') },
      name: { type: 'string', description: t('liveTool.paramName') },
      stream_id: { type: 'string', description: t('liveTool.paramStreamId') },
    },
    required: ['action'],
  }) as const;

/**
 * Taken from the schema's return type, so a change to a parameter there reaches the handlers
 * without a second declaration.
 */
export type LiveArgs = ArgsOf<ReturnType<typeof liveParameters>>;
