const colours = ['#ff0000', '#00ff00', '#0000ff', '#ffffff'];

/** For tests: the photo as a phone that was held upright stores it, with the EXIF note that it has to be rotated. */
export async function heldUpright(photo: Blob): Promise<Blob> {
  const jpeg = new Uint8Array(await photo.arrayBuffer());
  const text = (value: string) => [...value].map((letter) => letter.charCodeAt(0));
  const turned = [0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0];
  const exif = [...text('Exif\0\0MM\0*'), 0, 0, 0, 8, 0, 1, ...turned, 0, 0, 0, 0];
  const head = [0xff, 0xd8, 0xff, 0xe1, 0, exif.length + 2, ...exif];
  return new Blob([new Uint8Array(head), jpeg.subarray(2)], { type: 'image/jpeg' });
}

/** For tests: such a photo of four colours, two by two. */
export async function uprightPhoto(width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  const pen = canvas.getContext('2d')!;
  for (const [index, colour] of colours.entries()) {
    pen.fillStyle = colour;
    pen.fillRect(((index % 2) * width) / 2, index > 1 ? height / 2 : 0, width / 2, height / 2);
  }
  return heldUpright(await canvas.convertToBlob({ type: 'image/jpeg' }));
}

/** The colours at the four corners of a picture, as places in `colours`, and its size. */
export async function cornersOf(picture: Blob) {
  const bitmap = await createImageBitmap(picture);
  const { width, height } = bitmap;
  const pen = new OffscreenCanvas(width, height).getContext('2d')!;
  pen.drawImage(bitmap, 0, 0);
  const at = (x: number, y: number) => {
    const [red, green, blue] = pen.getImageData(x, y, 1, 1).data;
    const bits = [red, green, blue].map((value) => (value! > 128 ? 'ff' : '00'));
    return colours.indexOf(`#${bits.join('')}`);
  };
  const [right, bottom] = [width - 5, height - 5];
  return { width, height, corners: [at(5, 5), at(right, 5), at(5, bottom), at(right, bottom)] };
}
