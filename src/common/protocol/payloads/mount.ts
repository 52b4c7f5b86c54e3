export interface MountOps {
  /** `paths` are relative to the directory; those of directories end in "/". */
  mount_attach: { sid: string; name: string; paths: string[] };
  mount_detach: { sid: string; name: string };
  mount_fetched: { reqId: string; ok: boolean };
}

export interface MountEvents {
  /** A tool wants the file `path` of the mounted directory `mount`. */
  mount_fetch: { sid: string; reqId: string; mount: string; path: string };
  mount_attached: { sid: string; name: string };
}
