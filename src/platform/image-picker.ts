import type { FilePickerOptions, PickedImage } from './dependencies.ts';

/**
 * Asks for pictures from the gallery or the camera; none when the user turns back. The phone's own camera takes them:
 * the page needs no permission for it, whatever was answered about the scanner's.
 */
export async function pickImages(options: {
  fromCamera: boolean;
  multiple?: boolean;
}): Promise<PickedImage[]> {
  const files = await pickFiles({
    accept: 'image/*',
    capture: options.fromCamera,
    multiple: !options.fromCamera && options.multiple !== false,
  });
  return files.map((file) => ({
    name: file.name,
    // For each file the browser stops and asks the system: fifty at once would hold up the page.
    get size() {
      return file.size;
    },
    blob: file,
    readBytes: async () => new Uint8Array(await file.arrayBuffer()),
  }));
}

export function pickFiles(options: FilePickerOptions): Promise<File[]> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = options.accept;
  input.multiple = options.multiple ?? false;
  if (options.capture) input.setAttribute('capture', 'environment');
  // Outside the document the input may be collected before the user has chosen.
  input.hidden = true;
  document.body.append(input);
  return new Promise((resolve) => {
    // In a step of its own: with many files the browser has been busy until now.
    const finish = (files: File[]) =>
      setTimeout(() => {
        input.remove();
        resolve(files);
      });
    input.onchange = () => finish([...(input.files ?? [])]);
    input.oncancel = () => finish([]);
    input.click();
  });
}
