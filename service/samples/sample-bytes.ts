const files = import.meta.glob<string>('./*.webp', { query: '?inline', import: 'default' });

/** The file of a drawn picture, which exists in two sizes; nothing when there is none. */
export async function sampleBytes(id: string, size: 'thumb' | 'standard'): Promise<Buffer | undefined> {
  const dataUrl = await files[`./${id}-${size}.webp`]?.();
  return dataUrl === undefined ? undefined : Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64');
}
