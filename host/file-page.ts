import type { IncomingHttpHeaders } from 'node:http';
import { Duplex } from 'node:stream';
import { StringDecoder } from 'node:string_decoder';

/** Whether a frame would show the file as it is: a picture, a film or a text, with nothing around it. */
export function isBareFile(headers: IncomingHttpHeaders): boolean {
  const { 'content-type': type = '', 'content-disposition': disposition = '' } = headers;
  return /^(image|audio|video|text)\/|[/+](json|xml)\b/i.test(type) && !/^attachment/i.test(disposition);
}

/**
 * A page around such a file. By itself a file could not run the script that tells the app that it has loaded.
 */
export const filePage = (head: string, type: string): Duplex =>
  Duplex.from(async function* (bytes: AsyncIterable<Buffer>) {
    const base64 = new StringDecoder('base64');
    yield `<!doctype html><meta name="viewport" content="width=device-width">${head}${style}`;
    yield `<${elementFor(type)} src="data:${type.replaceAll(/[^\w/+.;=-]/g, '')};base64,`;
    for await (const piece of bytes) yield base64.write(piece);
    yield `${base64.end()}">`;
  });

const style = `<style>
  :root { color-scheme: only light }
  body { display: grid; place-items: center; height: 100dvh; margin: 0 }
  iframe { width: 100%; height: 100%; border: 0 }
  img, video { max-width: 100%; max-height: 100% }
</style>`;

function elementFor(type: string): string {
  if (/^image\//i.test(type)) return 'img alt=""';
  return /^(audio|video)\//i.test(type) ? 'video controls' : 'iframe';
}
