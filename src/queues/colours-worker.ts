import { decodeThumbnailColours } from '../images/pixels/dominant-colours.ts';
import { serveCalls } from '../images/pixels/serve-calls.ts';

const functions = { decodeThumbnailColours };
export type ColoursFunctions = typeof functions;
serveCalls(functions);
