import { ToolRegistry } from '../agent/tools/registry.ts';
import type { Tool } from '../agent/tools/tool.ts';
import { createExecTool } from '../features/exec/exec-tool.ts';
import { createFetchLinksTool, createFetchTool } from '../features/fetch/fetch-tools.ts';
import { createLlmTool } from '../features/media/llm-tool.ts';
import {
  createEditFileTool,
  createGrepTool,
  createListDirTool,
  createReadFileTool,
  createSendFileTool,
  createWriteFileTool,
} from '../features/workspace/file-tools.ts';
import { createI18n, type I18n, type Translate } from '../platform/foundation/i18n/i18n.ts';

/** The tools that every agent starts with. They need nothing of a harness, only their call's context. */
const BUILTIN_TOOLS: readonly ((t: Translate) => Tool)[] = [
  createReadFileTool,
  createWriteFileTool,
  createEditFileTool,
  createListDirTool,
  createGrepTool,
  createFetchTool,
  createFetchLinksTool,
  createSendFileTool,
  createLlmTool,
  createExecTool,
];

/** Fresh records of the built-in tools, described in the given language. */
export function builtinTools({ t }: I18n = createI18n('en')): Tool[] {
  return BUILTIN_TOOLS.map((create) => create(t));
}

export function defaultRegistry(i18n?: I18n): ToolRegistry {
  return new ToolRegistry().registerAll(builtinTools(i18n));
}
