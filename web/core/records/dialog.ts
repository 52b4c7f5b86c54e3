interface DialogText {
  title?: string;
  message?: string;
}

interface DialogButton {
  id: string;
  label: string;
  primary: boolean;
}

interface DialogCheck {
  id: string;
  label: string;
  on: boolean;
}

export interface PromptField {
  message?: string;
  value?: string;
}

export interface KnowledgeBaseRef {
  id: string;
  title: string;
  visibility?: 'normal' | 'readonly' | 'private';
}

/** A document of a knowledge base that other documents can be put under. */
export interface KbLevel {
  id: string;
  title: string;
}

export interface KbRow extends KbLevel {
  childCount: number;
  folder: boolean;
  modality: string;
  format: string;
  source: string;
  mark: string;
}

export interface RecentKbDestination {
  kb: KnowledgeBaseRef;
  parentId: string;
  label: string;
}

interface KbDestination {
  kb: KnowledgeBaseRef;
  /** Null for the top of the base. */
  parent: KbLevel | null;
}

interface KbDestinationRequest {
  type: 'kbdest';
  kbs: KnowledgeBaseRef[];
  recent: RecentKbDestination[];
  /** The open base. This field and those below are the dialog's working state. */
  kb: KnowledgeBaseRef | null;
  stack: KbLevel[];
  rows: KbRow[];
  loading: boolean;
  error: string;
}

interface PickRequest {
  type: 'pick';
  mode: 'open' | 'save' | 'dir';
  startPath: string;
  multiple?: boolean;
  accept?: string;
  suggestedName?: string;
}

/** What an opener asks for. */
export type DialogRequest = DialogText &
  (
    | { type: 'alert'; format?: 'text' | 'md' }
    | { type: 'confirm'; checkLabel?: string; checkValue?: boolean }
    | { type: 'choose'; buttons: DialogButton[]; checks?: DialogCheck[]; desktopPermissionId?: string }
    | { type: 'prompt'; defaultValue?: string; fields?: PromptField[] }
    | { type: 'perm'; permOnce: boolean; permissionId?: string }
    | PickRequest
    | KbDestinationRequest
  );

/** An optional field changes the shape of the answer: `With` when the request has it, `Without` when it has not. */
type ByField<Request, Field extends string, With, Without> =
  Request extends Record<Field, {}> ? With : Field extends keyof Request ? With | Without : Without;

interface PickAnswers {
  open: { path: string } | { paths: string[] };
  save: { path: string; exists: boolean };
  dir: { path: string };
}

interface Answers<Request> {
  alert: undefined;
  confirm: ByField<Request, 'checkLabel', { ok: boolean; checked: boolean }, boolean>;
  choose: ByField<Request, 'checks', { id: string; checked: string[] } | 'cancel', string>;
  prompt: ByField<Request, 'fields', string[], string> | null;
  perm: 'once' | 'always' | 'deny';
  pick: Request extends PickRequest ? PickAnswers[Request['mode']] | null : never;
  kbdest: KbDestination | null;
}

/** What the dialog opened for `Request` settles with, cancelling included. */
export type DialogAnswer<Request extends DialogRequest = DialogRequest> = Request extends unknown
  ? Answers<Request>[Request['type']]
  : never;

/** A dialog in the queue. */
export type DialogRecord = DialogRequest & {
  id: number;
  /** The text being typed into a prompt. */
  value: string;
};
