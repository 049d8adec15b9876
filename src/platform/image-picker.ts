import type { FilePickerOptions, PickedImage } from './dependencies.ts';

/**
 * Lets the user pick pictures from the gallery, or take one; empty when they cancel. The phone's own camera app takes
 * it: that works even if the page itself may not use the camera.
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
    // A getter, because the browser blocks the page while it asks the system for a file's size: fifty take too long.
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
  // Outside the document the input may be garbage-collected before the user has chosen.
  input.hidden = true;
  document.body.append(input);
  return new Promise((resolve) => {
    // In a task of its own: with many files, this one has blocked the page for long enough.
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
