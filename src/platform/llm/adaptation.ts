import {
  blamesOneImage,
  namedAdjustment,
  refusedTool,
  type SizeComplaint,
  sizeComplaint,
  unnamedAdjustment,
} from './errors/complaints.ts';
import { LLMError } from './errors/llm-error.ts';
import type { Adjustment, LessonBook } from './lessons.ts';
import type { LLMChunk } from './types.ts';

/** What the catalogue knows of an answer's length counts; without it, this much is asked for. */
const DEFAULT_MAX_OUTPUT = 32_000;
const LEAST_OUTPUT = 1024;
/** A refusal of the request, and no passing trouble. Local servers answer 500 for whatever their templates can't do. */
const REFUSALS = new Set([400, 404, 413, 415, 422, 500, 501]);

export interface RefusedRequest {
  hasImages: boolean;
  /** The names of the tools that were meant to be offered. */
  tools: readonly string[];
  /** The protocol has to name the most tokens that the answer may have. */
  limitsOutput: boolean;
  /** It has been tried as often as passing trouble deserves. */
  isLastAttempt: boolean;
}

/**
 * Fits the requests of one call to the model's server. Each refusal may change the next request; once a request is
 * taken, `settle` keeps what it took.
 */
export class Adaptation {
  readonly adjustments: Set<Adjustment>;
  readonly refusedTools: Set<string>;
  maxOutput: number;
  readonly #lessons: LessonBook;
  readonly #model: string;
  readonly #address: string;
  readonly #known: ReadonlySet<Adjustment>;
  readonly #knownTools: ReadonlySet<string>;
  readonly #knownMaxOutput: number;
  /** The refusal after which the images were left out, for as long as it is open whether they were to blame. */
  #imageRefusal: LLMError | undefined;
  #imagesCleared = false;

  constructor(lessons: LessonBook, model: string, address: string, catalogueMaxOutput = 0) {
    const { adjustments, refusedTools = [], maxOutput } = lessons.of(model, address);
    this.#lessons = lessons;
    this.#model = model;
    this.#address = address;
    this.#known = new Set(adjustments);
    this.#knownTools = new Set(refusedTools);
    this.refusedTools = new Set(refusedTools);
    this.adjustments = new Set(adjustments);
    this.maxOutput = this.#knownMaxOutput = maxOutput ?? (catalogueMaxOutput || DEFAULT_MAX_OUTPUT);
  }

  /** Those of the tools that the server takes. */
  offered(tools: readonly string[]): string[] {
    return tools.filter((name) => !this.refusedTools.has(name));
  }

  /** Null when the request is to be sent again, changed; otherwise the failure to go by. */
  answerTo(error: unknown, request: RefusedRequest): unknown {
    if (!isRefusal(error)) return error;
    // That it fails without its images too says nothing new about the request that was meant.
    const refusal = this.#imageRefusal ?? error;
    if (this.#imageRefusal) {
      this.adjustments.delete('noImages');
      this.#imageRefusal = undefined;
      this.#imagesCleared = true;
    }
    return this.#change(refusal, request) ? null : refusal;
  }

  /** Remembers what it took to be answered, and gives what is new of that. */
  settle(): { adjustments: Adjustment[]; refusedTools: string[] } {
    // A picture that is too large for the model says nothing about the next one.
    const isBlind = !blamesOneImage(this.#imageRefusal?.said ?? '');
    const adjustments = [...this.adjustments].filter(
      (each) => !this.#known.has(each) && (each !== 'noImages' || isBlind),
    );
    const refusedTools = [...this.refusedTools].filter((each) => !this.#knownTools.has(each));
    const lowered = this.maxOutput < this.#knownMaxOutput;
    if (adjustments.length + refusedTools.length > 0 || lowered) {
      const limits = lowered && { maxOutput: this.maxOutput };
      this.#lessons.learn(this.#model, this.#address, { adjustments, refusedTools, ...limits });
    }
    return { adjustments, refusedTools };
  }

  /** A server that takes more than it once allowed has been given a larger window since. */
  noteTaken(chunk: LLMChunk): void {
    if (chunk.type !== 'usage') return;
    const { contextWindow = Infinity } = this.#lessons.of(this.#model, this.#address);
    if (chunk.usage.promptTokens > contextWindow) {
      this.#lessons.learn(this.#model, this.#address, { contextWindow: undefined });
    }
  }

  #change(refusal: LLMError, request: RefusedRequest): boolean {
    const said = refusal.said ?? '';
    const size = sizeComplaint(said, request.limitsOutput ? this.maxOutput : undefined);
    if (size) return this.#takeLimit(size, request);

    const isOpen = (adjustment: Adjustment) => this.#isOpen(adjustment, request);
    // Every later request would fail for it, and the user may not even know the tool.
    const tool = refusedTool(said, this.adjustments.has('noTools') ? [] : this.offered(request.tools));
    if (tool) {
      this.refusedTools.add(tool);
      return true;
    }
    const adjustment = namedAdjustment(said, isOpen) ?? this.#guess(refusal, request);
    if (adjustment) this.adjustments.add(adjustment);
    return adjustment !== undefined;
  }

  /** For a refusal that names nothing. A server's own failure may have nothing to do with the request at all. */
  #guess(refusal: LLMError, request: RefusedRequest): Adjustment | undefined {
    const mayPass = refusal.retriable;
    if (refusal.tooLong || (mayPass && !request.isLastAttempt)) return undefined;
    const isOpen = (adjustment: Adjustment) => this.#isOpen(adjustment, request);
    // No wording tells reliably that a model cannot see, but the same request without its images does.
    if (isOpen('noImages')) {
      this.#imageRefusal = refusal;
      return 'noImages';
    }
    return mayPass ? undefined : unnamedAdjustment(refusal.said ?? '', isOpen);
  }

  #takeLimit({ about, limit }: SizeComplaint, { limitsOutput }: RefusedRequest): boolean {
    if (about === 'context') {
      if (limit) this.#lessons.learn(this.#model, this.#address, { contextWindow: limit });
      // The length that was asked for counts towards the context.
      const share = Math.max(LEAST_OUTPUT, Math.floor(limit / 4));
      if (!limitsOutput || !limit || this.maxOutput <= share) return false;
      this.maxOutput = share;
      return true;
    }
    if (this.maxOutput <= LEAST_OUTPUT) return false;
    this.maxOutput = Math.max(LEAST_OUTPUT, limit || Math.floor(this.maxOutput / 2));
    return true;
  }

  #isOpen(adjustment: Adjustment, { hasImages, tools }: RefusedRequest): boolean {
    if (adjustment === 'noImages' && (!hasImages || this.#imagesCleared)) return false;
    if (tools.length === 0 && (adjustment === 'noTools' || adjustment === 'noToolChoice')) return false;
    return !this.adjustments.has(adjustment);
  }
}

function isRefusal(error: unknown): error is LLMError {
  return error instanceof LLMError && REFUSALS.has(error.status ?? 400) && error.scene !== 'network';
}
