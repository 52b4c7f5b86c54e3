/**
 * Refused, allowed this once, or allowed together with later writes into the offered directory. Null when nobody has
 * answered in time, which is not a no.
 */
export type ApprovalAnswer = boolean | 'session' | null;

export interface ClarifyOption {
  id: string;
  label: string;
  description?: string;
}

export type ClarifyQuestion = { id: string; prompt: string; optional: boolean } & (
  | { type: 'single' | 'multi'; options: ClarifyOption[]; allowOther: boolean; allowNote: boolean }
  | { type: 'text'; placeholder?: string }
);

/** The structured questions that the agent puts to the user. */
export interface ClarifyRequest {
  title: string;
  intro: string;
  questions: ClarifyQuestion[];
}

/** The answer to the question of the same id. Choices are given by their labels. */
export interface ClarifyAnswerItem {
  id: string;
  choice?: string;
  choices?: string[];
  other?: string;
  value?: string;
  text?: string;
  note?: string;
}

/** One of the three members is set. Answers are kept as the client sent them, so readers check `items`. */
export interface ClarifyAnswers {
  items?: ClarifyAnswerItem[];
  /** Nobody can or will answer. */
  cancelled?: boolean;
  /** The questions went out as a chat message, and the answer will be the user's next one. */
  imDeferred?: boolean;
}

/** An interaction leaves `pending` once and never changes again. */
export type InteractionStatus = 'pending' | 'resolved' | 'expired' | 'cancelled';

export interface ConfirmResolution {
  allow: boolean;
  reason: 'accepted' | 'rejected' | 'timeout' | 'disposed';
  /** Set when the grant covers the offered directory. */
  sessionDir?: string;
}

interface InteractionBase {
  id: string;
  status: InteractionStatus;
  /** The time of the latest write, stamped by the session store. */
  ts?: string;
}

export interface ConfirmInteraction extends InteractionBase {
  kind: 'confirm';
  text: string;
  /** The directory that the user may open to writes for the rest of the session. */
  sessionDir?: string;
  resolution?: ConfirmResolution;
}

export interface ClarifyInteraction extends InteractionBase {
  kind: 'clarify';
  request: ClarifyRequest;
  resolution?: ClarifyAnswers;
}

/** An approval or a clarification, as a session stores it. */
export type Interaction = ConfirmInteraction | ClarifyInteraction;

/** The write that ends an interaction. */
export interface InteractionPatch {
  status: InteractionStatus;
  resolution: ConfirmResolution | ClarifyAnswers;
}
