/*
 * Answers calls from the page, inside a worker, for the dominant colours of a thumbnail.
 */
import type { PictureBytes } from '../images/download-queue.ts';
import { decodeThumbnailColours } from '../images/pixels/dominant-colours.ts';
import { serveCalls } from '../platform/serve-calls.ts';

/**
 * Raw bytes are wrapped first, so the decoder gets a `Blob` either way.
 */
const findColours = (bytes: PictureBytes) =>
  decodeThumbnailColours(bytes instanceof Blob ? bytes : new Blob([bytes]));

const functions = { findColours };
export type ColoursFunctions = typeof functions;
serveCalls(functions);
