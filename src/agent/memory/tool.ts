/*
 * Describes the memory tool to the model and connects it to a store. A call is first judged for
 * danger and described for the log from its arguments alone; the handler then settles the answer's
 * format and leaves all the work, including the checking of arguments, to the given apply. The
 * tool itself holds no state.
 */
import { isOneOf } from '../../common/json.ts';
import { MEMORY_TARGETS } from '../../common/memory.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
import { withDetails } from '../tools/describe.ts';
import type { ToolResult } from '../tools/result.ts';
import { defineTool, type Tool } from '../tools/tool.ts';
import type { MemoryArgs } from './actions.ts';

// Runs once, when the module is loaded. The described fields are the same ones that describe
// prints below, so the two should change together.
defineTraits('memory', {
  described: ['action', 'target', 'file', 'index'],
  logged: { content: 'size', old_text: 'size' },
});

/** The `memory` tool over a store's `apply`. Apps, which ask for structured output, get JSON and are not asked. */
export function createMemoryTool(apply: (args: MemoryArgs) => ToolResult, t: Translate): Tool {
  return defineTool({
    name: 'memory',
    description: t('memory.toolDescription'),
    // An action that is not in this list runs without a question, so a new one that changes files
    // must be added here.
    danger: ({ action }, ctx) =>
      !ctx.structuredOutput && isOneOf(['add', 'replace', 'remove', 'write'], action) ? 'confirm' : 'safe',
    exclusive: true,
    parameters: {
      type: 'object',
      properties: {
        action: { type: 'string', enum: ['add', 'replace', 'remove', 'list', 'search', 'read', 'write'] },
        target: { type: 'string', enum: MEMORY_TARGETS, description: t('memory.paramTarget') },
        content: { type: 'string', description: t('memory.paramContent') },
        old_text: { type: 'string', description: t('memory.paramOldText') },
        index: { type: 'integer', description: t('memory.paramIndex') },
        query: { type: 'string', description: t('memory.paramQuery') },
        file: { type: 'string', description: t('memory.paramFile') },
        format: { type: 'string', enum: ['text', 'json'], description: t('memory.paramFormat') },
      },
      required: ['action'],
    },
    // Without the entry's text: this line is logged, and the log holds only the size of what is remembered.
    describe: ({ action, target, file, index }) =>
      withDetails(t('tools.describeMemory', { action }), { target, file, index }),
    // A format given in the call wins; the context decides only when there is none.
    handler: (args, ctx) => apply({ ...args, format: args.format ?? (ctx.structuredOutput ? 'json' : 'text') }),
  });
}
