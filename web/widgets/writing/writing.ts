/*
 * Turns a request to rewrite or explain a text into a single prompt, sends it through the injected
 * `ask` and returns the answer without its fence. The prompt is built first, so an unknown action
 * or blank text fails before the agent is asked. Nothing is kept between runs.
 */
import {
  listWritingActions,
  type WritingAction,
  type WritingLanguage,
  writingLanguage,
  writingPolicy,
  writingTask,
} from './writing-actions.ts';

const DEFAULT_TIMEOUT_MS = 120_000;

/**
 * What a custom builder receives, already prepared: the action without its prefix, the text
 * trimmed and the policy resolved to its sentence.
 */
interface PromptParts {
  action: string;
  text: string;
  /** The policy's sentence. */
  policy: string;
  /**
   * Empty if the input had none.
   */
  context: string;
  lang: WritingLanguage;
}

interface WritingInput {
  /** An action's name, with or without the editors' prefix "ai-". */
  action?: string;
  text?: string;
  policy?: string;
  /** Text, or any value, which the prompt then holds as JSON. */
  context?: unknown;
  /**
   * Replaces the standard prompt entirely, though the action and the text are still checked first.
   * Returning null or nothing makes the run fail.
   */
  buildPrompt?: (parts: PromptParts) => string | null | undefined;
  timeoutMs?: number;
}

export interface WritingCapability {
  actions(): WritingAction[];
  run(input?: WritingInput): Promise<{ action: string; text: string }>;
}

interface WritingServices {
  ask?: (prompt: string, options: { timeoutMs: number }) => Promise<string | { text?: string } | null | undefined>;
  lang?: string | (() => string);
}

const WORDING = {
  zh: {
    instruct: (policy: string, task: string) =>
      `你是写作助手。${policy}。${task}。只返回处理后的正文，不要解释，不要加代码围栏。`,
    explain: (task: string) => `你是阅读助手。${task}。只返回解释，不要重复原文，不要加代码围栏。`,
    context: '补充上下文：',
    source: '原文：',
    emptyAnswer: 'AI 没有返回可用内容',
  },
  en: {
    instruct: (policy: string, task: string) =>
      `You are a writing assistant. ${policy}. ${task}. Return only the revised text, without explanation or code fences.`,
    explain: (task: string) =>
      `You help with reading. ${task}. Return only the explanation, without repeating the text and without code fences.`,
    context: 'Context:',
    source: 'Source:',
    emptyAnswer: 'AI returned no usable content',
  },
};

/**
 * Used for both the lookup and the result, so a caller that sends 'ai-shorten' gets 'shorten'
 * back.
 */
const actionOf = (input: WritingInput) => (input.action ?? '').replace(/^ai-/, '');

export function buildWritingPrompt(input: WritingInput, lang?: string): string {
  const language = writingLanguage(lang);
  const action = actionOf(input);
  const task = writingTask(action, language);
  if (!task) throw new Error(`unknown writing action: ${action || '(empty)'}`);
  const text = (input.text ?? '').trim();
  if (!text) throw new Error('writing text is required');

  const policy = writingPolicy(input.policy, language);
  const given = input.context ?? '';
  // A string goes in as it is, so it gains no quotes; { a: 1 } becomes {"a":1}.
  const context = typeof given === 'string' ? given : JSON.stringify(given);
  if (input.buildPrompt) return input.buildPrompt({ action, text, policy, context, lang: language }) ?? '';

  const wording = WORDING[language];
  // The words for rewriting forbid to explain anything.
  const instruction = action === 'explain' ? wording.explain(task) : wording.instruct(policy, task);
  // An empty context is filtered out along with its heading, leaving no blank section.
  return [instruction, context && `${wording.context}\n${context}`, `${wording.source}\n${text}`]
    .filter(Boolean)
    .join('\n\n');
}

/** An answer without the code fence that models put around it despite being told not to. */
export function cleanWritingResult(value?: string | null): string {
  // The first trim lets both patterns meet the fences at the very ends; the last removes the line
  // breaks that the fences leave behind.
  return (value ?? '')
    .trim()
    .replace(/^```(?:markdown|md|text)?/i, '')
    .replace(/```$/, '')
    .trim();
}

/** Rewrites text with the agent. It applies nothing: what becomes of the result is up to the caller. */
export function createWritingCapability({ ask, lang }: WritingServices = {}): WritingCapability {
  if (typeof ask !== 'function') throw new Error('writing capability requires ask');
  // A function is called anew each time, so a change of language takes effect without creating the
  // capability again.
  const currentLang = () => (typeof lang === 'function' ? lang() : lang);
  return {
    actions: () => listWritingActions(currentLang()),
    async run(input = {}) {
      const prompt = buildWritingPrompt(input, currentLang());
      // Only a custom builder can lead here, as the standard prompt always holds an instruction.
      if (!prompt) throw new Error('writing prompt is empty');
      // With `||` a timeout of 0 also means the default.
      const answer = await ask(prompt, { timeoutMs: input.timeoutMs || DEFAULT_TIMEOUT_MS });
      // A null answer or one without text is cleaned to an empty string and fails below.
      const text = cleanWritingResult(typeof answer === 'string' ? answer : answer?.text);
      if (!text) throw new Error(WORDING[writingLanguage(currentLang())].emptyAnswer);
      return { action: actionOf(input), text };
    },
  };
}
