/** The folders of accounts are named by 64 digits. Eight are enough to tell them apart. */
export const workspaceLabel = (text: unknown): string =>
  String(text ?? '').replace(
    /([\\/]+(?:workspaces|desktop-profiles)[\\/])([0-9a-f]{64})(?=[\\/]|$)/g,
    (_, folder: string, id: string) => `${folder}${id.slice(0, 8)}…`,
  );
