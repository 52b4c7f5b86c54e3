// Servers without a parser for their model pass on its thoughts and tool calls as it writes them: as marked text.

import { asRecord, asText, isRecord, parseJson } from '../../../common/json.ts';
import type { LLMChunk, ToolDefinition } from '../types.ts';
import type { PartialToolCall } from './tool-calls.ts';

const THINK = { open: '<think>', close: '</think>' };
const CALL = { open: '<tool_call>', close: '</tool_call>' };

type Piece = Extract<LLMChunk, { type: 'text' | 'thinking' | 'thought' }>;

/**
 * Takes a `<think>` that opens the answer for thinking, and each `<tool_call>` on a line of its own for a call. Many a
 * template opens the thinking in the prompt, so that the answer only closes it. No more is held back than what may yet
 * turn out to be a mark.
 */
export class MarkupReader {
  readonly calls: PartialToolCall[] = [];
  readonly #tools: ReadonlyMap<string, ToolDefinition>;
  #state: 'start' | 'thinking' | 'gap' | 'answer' | 'call' = 'start';
  #held = '';
  #mayCloseThinking = true;
  readonly #place = new Place();

  constructor(tools: readonly ToolDefinition[] = []) {
    this.#tools = new Map(tools.map((tool) => [tool.name, tool]));
  }

  /** The text and thinking that the delta settles. */
  read(delta: string): Piece[] {
    if (this.#state === 'answer' && this.#held === '' && !delta.includes('<')) return this.#say(delta);
    this.#held += delta;
    const settled: Piece[] = [];
    for (let state; state !== this.#state;) {
      state = this.#state;
      settled.push(...this.#advance(delta.length));
    }
    return settled;
  }

  /** What was still held back. */
  end(): Piece[] {
    const rest = this.#take(this.#held.length);
    // The closing mark is often taken for the end of the answer, and left out.
    if (this.#state === 'call') return this.#closeCall(rest, '');
    return this.#state === 'thinking' ? piece('thinking', rest) : this.#say(rest);
  }

  *#advance(news: number): Generator<Piece> {
    switch (this.#state) {
      case 'start': {
        const text = this.#held.trimStart();
        if (text.startsWith(THINK.open)) {
          this.#mayCloseThinking = false;
          this.#enter('thinking', text.slice(THINK.open.length));
        } else if (!THINK.open.startsWith(text)) {
          this.#state = 'answer';
        }
        break;
      }
      case 'thinking': {
        const end = this.#held.indexOf(THINK.close);
        yield* piece('thinking', this.#take(end < 0 ? settledLength(this.#held, THINK.close) : end));
        if (end >= 0) this.#enter('gap', this.#held.slice(THINK.close.length));
        break;
      }
      case 'gap':
        this.#held = this.#held.trimStart();
        if (this.#held) this.#state = 'answer';
        break;
      case 'answer':
        for (let end = this.#thinkingEnd(); end >= 0; end = this.#thinkingEnd()) {
          yield* this.#say(this.#take(end));
          if (this.#place.isQuoting) {
            yield* this.#say(this.#take(THINK.close.length));
            continue;
          }
          yield { type: 'thought' };
          this.#place.reset();
          this.#mayCloseThinking = false;
          this.#enter('gap', this.#held.slice(THINK.close.length));
          return;
        }
        for (let start = this.#callMark(); start >= 0; start = this.#callMark()) {
          yield* this.#say(this.#take(start));
          if (!this.#place.isQuoting) {
            this.#enter('call', this.#held.slice(CALL.open.length));
            return;
          }
          yield* this.#say(this.#take(CALL.open.length));
        }
        yield* this.#say(this.#take(settledLength(this.#held, CALL.open, this.#mayCloseThinking ? THINK.close : '')));
        break;
      case 'call': {
        const end = this.#held.indexOf(CALL.close, Math.max(0, this.#held.length - news - CALL.close.length));
        if (end < 0) break;
        const body = this.#take(end);
        this.#enter('answer', this.#held.slice(CALL.close.length));
        yield* this.#closeCall(body, CALL.close);
      }
    }
  }

  #callMark(): number {
    return this.#tools.size > 0 ? this.#held.indexOf(CALL.open) : -1;
  }

  #thinkingEnd(): number {
    return this.#mayCloseThinking ? this.#held.indexOf(THINK.close) : -1;
  }

  #enter(state: 'thinking' | 'gap' | 'answer' | 'call', held: string): void {
    this.#state = state;
    this.#held = held;
  }

  #take(length: number): string {
    const taken = this.#held.slice(0, length);
    this.#held = this.#held.slice(length);
    return taken;
  }

  #say(text: string): Piece[] {
    if (text) this.#place.pass(text);
    return piece('text', text);
  }

  /** What names none of the tools was only text after all. */
  #closeCall(body: string, close: string): Piece[] {
    const call = readJsonCall(body) ?? readTaggedCall(body, this.#tools);
    if (!call || !this.#tools.has(call.name)) return this.#say(CALL.open + body + close);
    this.calls.push(call);
    return [];
  }
}

function piece(type: 'text' | 'thinking', delta: string): Piece[] {
  return delta ? [{ type, delta }] : [];
}

/** How much of the text can no longer become part of a mark. */
function settledLength(text: string, ...marks: string[]): number {
  const at = text.lastIndexOf('<');
  return at >= 0 && marks.some((mark) => mark.startsWith(text.slice(at))) ? at : text.length;
}

/** Where the answer has got to. */
class Place {
  #isLineBegun = false;
  #isFenced = false;
  /** The backticks at the end, which may yet become a fence. */
  #ticks = '';

  /** Whether a mark that came now would stand inside a line or a fenced block. */
  get isQuoting(): boolean {
    return this.#isLineBegun || this.#isFenced;
  }

  pass(text: string): void {
    const lineStart = text.lastIndexOf('\n') + 1;
    this.#isLineBegun = (lineStart === 0 && this.#isLineBegun) || text.slice(lineStart).trim() !== '';
    if (!text.includes('`')) {
      this.#ticks = '';
      return;
    }
    const pieces = (this.#ticks + text).split('```');
    if (pieces.length % 2 === 0) this.#isFenced = !this.#isFenced;
    this.#ticks = /`*$/.exec(pieces.at(-1) ?? '')?.[0] ?? '';
  }

  reset(): void {
    this.#isLineBegun = false;
    this.#isFenced = false;
    this.#ticks = '';
  }
}

function readJsonCall(body: string): PartialToolCall | null {
  const text = body.trim();
  if (!text.startsWith('{')) return null;
  const parsed = parseJson(text);
  if (!isRecord(parsed)) return { id: '', name: /"name"\s*:\s*"([^"]+)"/.exec(text)?.[1] ?? '', args: text };
  const args = parsed.arguments ?? parsed.parameters ?? {};
  return { id: '', name: asText(parsed.name), args: isRecord(args) ? JSON.stringify(args) : asText(args) };
}

/** The forms `<function=name><parameter=key>value</parameter>` and `name<arg_key>key</arg_key><arg_value>value</arg_value>`. */
function readTaggedCall(body: string, tools: ReadonlyMap<string, ToolDefinition>): PartialToolCall | null {
  const named = /^\s*<function=([^>\s]+)>|^\s*([\w.-]+)\s*(?:<arg_key>|$)/.exec(body);
  if (!named) return null;
  const name = named[1] ?? named[2] ?? '';
  const { properties } = asRecord(tools.get(name)?.parameters);
  const pairs = named[1]
    ? body
        .split('<parameter=')
        .slice(1)
        .map((part) => splitAt(part, '>', '</parameter>'))
    : body
        .split('<arg_key>')
        .slice(1)
        .map((part) => splitAt(part, '</arg_key>', '</arg_value>'));
  const args = new Map(
    pairs.map(([key, written]) => {
      const value = written.replace(/^\s*<arg_value>/, '').replace(/^\n|\n$/g, '');
      const isText = asRecord(asRecord(properties)[key]).type === 'string';
      return [key, isText ? value : (parseJson(value) ?? value)];
    }),
  );
  return { id: '', name, args: JSON.stringify(Object.fromEntries(args)) };
}

function splitAt(part: string, middle: string, end: string): [key: string, value: string] {
  const [key = '', ...rest] = part.split(middle);
  return [key.trim(), rest.join(middle).split(end, 1)[0] ?? ''];
}
