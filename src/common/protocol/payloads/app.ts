import type { AppListEntry } from '../../app-list.ts';
import type { AppVerifyResult, VerifyOptions } from '../../app-verify.ts';
import type { NoPayload } from '../payload.ts';

type OpxAction = 'inspect' | 'install';

/** What the user is shown of an opx file before installing it. */
export interface OpxInfo {
  id: string;
  title: string;
  icon: string;
  version: string;
  description: string;
  files: { path: string; size: number }[];
  /** An app of this id is installed. */
  exists: boolean;
  existingVersion: string;
}

export interface AppOps {
  apps: NoPayload;
  app_verify_result: AppVerifyResult & { reqId: string };
  app_remove: { name: string };
  /** By runtime id or by market id. */
  mivo_remove: { name: string };
  app_opx: { path: string; action?: OpxAction; force?: boolean };
}

export interface AppEvents {
  apps: { apps: AppListEntry[] };
  app_removed: { name: string };
  mivo_removed: { name: string; marketId: string };
  app_control: { action: string; app: string };
  app_verify: Omit<VerifyOptions, 'shot'> & { app: string; reqId: string; shot?: boolean };
  app_opx: { action: OpxAction } & (
    | ({ ok: true; error?: undefined } & OpxInfo)
    | ({ ok: false; error: string } & Partial<OpxInfo>)
  );
}
