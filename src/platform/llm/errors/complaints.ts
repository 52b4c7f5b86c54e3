// What a refused request was refused for. Providers share no error codes for this, so their wording has to tell.

import type { Adjustment } from '../lessons.ts';

export interface SizeComplaint {
  /** "context": the conversation does not fit; "output": the answer may not be as long as was asked for. */
  about: 'context' | 'output';
  /** The limit in tokens; 0 when the text names none. */
  limit: number;
}

const CONTEXT = new RegExp(
  [
    'context.{0,20}(length|window|size|limit)|context_length|exceed_context',
    'maximum (model|prompt|input) length|prompt exceeds|exceeds? max message tokens|max_(seq|model)_len',
    '(prompt|input) (is too long|length)|input token count|`inputs` tokens',
    'too many (input )?tokens|(?<!output )token limit|reduce the length',
  ].join('|'),
  'i',
);
const OUTPUT = /max_(completion_|output_|new_)?tokens|output tokens/i;

/** The first that matches has the limit, and not the size of what was sent. */
const CONTEXT_LIMITS = [
  /n_ctx\D{1,5}(\d+)/,
  /(?:>|<=|cannot exceed) ?(\d+)/,
  /(\d+) (?:tokens? )?max/i,
  /max(?!_tokens)\D{1,60}(\d+)/i,
  /(?:context|limit|only|most)[^\d(]{1,40}(\d+)/i,
  /\[\d+, ?(\d+)\]/,
];
const SMALLEST_LIMIT = 256;

const REFUSED = String.raw`.{0,60}(not (be )?(support|enabl|allow|permit|accept|implement)|unsupport|unrecogni|unknown|unexpected|requires|must start|invalid|forbid)`;
const REFUSING = String.raw`(not support|n't support|not accept|unsupport|unrecogni|unknown|unexpected|extra|forbid|no endpoints).{0,60}`;
const refusalOf = (part: string) => new RegExp(`(${part})${REFUSED}|${REFUSING}(${part})`, 'is');

/** The more a name says, the earlier it stands: "tool choice" is about tools, too. */
const PARTS: readonly (readonly [Adjustment, RegExp])[] = [
  ['shortCallIds', /(tool.?call.?id|tool_calls\[\d+\]\.id|call_id\b).{0,60}(length|too long)/is],
  ['noStreamOptions', /stream_options|include_usage/i],
  [
    'blankReasoning',
    /reasoning_content.{0,60}(missing|must|required|passed|back|expected)|missing.{0,40}reasoning_content/is,
  ],
  ['noEffort', refusalOf(String.raw`reasoning_effort|reasoning.effort|["']reasoning["']|thinking|budget_tokens`)],
  [
    'noReasoning',
    /reasoning_(content|details)|["'`.]reasoning["'`]|extra_content|encrypted.content|signature\W+in\W+thinking|thinking.{0,80}cannot be modified/is,
  ],
  ['closedRounds', /user\W{1,3}after.{0,10}tool/i],
  ['noToolChoice', /tool.choice/i],
  [
    'noSystemRole',
    /(system|developer).{0,12}(role|message|prompt|instruction)|role.{0,20}system|["'`]system["'`]|roles? must alternate/is,
  ],
  ['noTools', refusalOf(String.raw`\btools?\b|\bfunctions?\b|tool.use|(function|tool).calling`)],
];
/** One faulty definition is no reason to take all tools away. */
const ONE_TOOL = /invalid.{0,20}(schema|function|tool)|tools?[.[]\d|too long|too many|at most|maximum/i;

/** What a server calls every refusal, whatever its reason. */
const ANY_REFUSAL = /invalid_(request|argument|parameter)\w*/gi;

/** Texts that blame nothing in particular. */
const BLANK = /^\W*((error|invalid|bad|request|unprocessable|entity|internal|server|code|message|type|null|\d+)\W*)*$/i;

/** Without the commas in numbers, and without the number of tokens by which a limit was exceeded. */
const plainNumbers = (text: string) => text.replace(/(\d),(?=\d{3})/g, '$1').replace(/\bby \d+/g, '');

export function sizeComplaint(said: string, maxOutput?: number): SizeComplaint | null {
  const text = plainNumbers(said);
  if (CONTEXT.test(text)) {
    const limits = CONTEXT_LIMITS.map((pattern) => Number(pattern.exec(text)?.[1] ?? 0));
    return { about: 'context', limit: limits.find((limit) => limit >= SMALLEST_LIMIT) ?? 0 };
  }
  if (maxOutput === undefined || !OUTPUT.test(text)) return null;
  const below = Array.from(text.matchAll(/\d+/g), ([digits]) => Number(digits)).filter(
    (count) => count >= SMALLEST_LIMIT && count < maxOutput,
  );
  return { about: 'output', limit: Math.max(0, ...below) };
}

/** The first adjustment that the text asks for, of those still open. */
export function namedAdjustment(said: string, isOpen: (adjustment: Adjustment) => boolean): Adjustment | undefined {
  const reason = said.replace(ANY_REFUSAL, '');
  const named = PARTS.find(([adjustment, pattern]) => isOpen(adjustment) && pattern.test(reason))?.[0];
  return named === 'noTools' && ONE_TOOL.test(said) ? undefined : named;
}

const FAULTY_IMAGE =
  /exceed|dimension|pixels|too (large|big|small|many)|(not|unable to) process|your image is valid|not valid|invalid image|corrupt|decode|media type/i;

/** Whether the text finds fault with a certain picture, and not with pictures as such. */
export const blamesOneImage = (said: string): boolean => FAULTY_IMAGE.test(said);

/** How a text points at a tool: by its place in the request, or by its name. */
const TOOL_PLACES = [/function_declarations\[(\d+)/, /\btools["']?\W{1,2}(\d+)/];
const TOOL_NAME = /(?:function|tool)\W{1,4}([\w-]+)['"`]/gi;

/** The tool whose description the text finds faulty. `tools` has their names in the order in which they were sent. */
export function refusedTool(said: string, tools: readonly string[]): string | undefined {
  const named = Array.from(said.matchAll(TOOL_NAME), ([, name = '']) => name).find((name) => tools.includes(name));
  const place = TOOL_PLACES.map((pattern) => pattern.exec(said)?.[1]).find(Boolean);
  return named ?? (place && tools[Number(place)]);
}

/** For a refusal without a reason: what costs the conversation least, step by step. */
export function unnamedAdjustment(said: string, isOpen: (adjustment: Adjustment) => boolean): Adjustment | undefined {
  if (!BLANK.test(said)) return undefined;
  return (['noStreamOptions', 'noEffort', 'noToolChoice', 'noSystemRole'] as const).find(isOpen);
}
