import type { AppListEntry } from '../../app-list.ts';
import type { AppVerifyResult, VerifyOptions } from '../../app-verify.ts';
import type { NoPayload, OpenPayload } from '../payload.ts';

export interface AppOps {
  apps: NoPayload;
  app_verify_result: AppVerifyResult & { reqId: string };
  app_remove: OpenPayload;
  mivo_remove: OpenPayload;
  app_opx: OpenPayload;
}

export interface AppEvents {
  apps: { apps: AppListEntry[] };
  app_removed: OpenPayload;
  mivo_removed: OpenPayload;
  app_control: { action: string; app: string };
  app_verify: Omit<VerifyOptions, 'shot'> & { app: string; reqId: string; shot?: boolean };
  app_opx: OpenPayload;
}
