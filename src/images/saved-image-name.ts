const extensions: Readonly<Record<string, string | undefined>> = {
  'image/png': 'png',
  'image/webp': 'webp',
  'image/gif': 'gif',
};

/** The name under which a picture goes to the album: only characters that every system takes. */
export function savedImageFileName(base: string, mime: string): string {
  const name = base.replace(/[^A-Za-z0-9_-]/g, '') || 'tavlo';
  return `${name}.${extensions[mime] ?? 'jpg'}`;
}
