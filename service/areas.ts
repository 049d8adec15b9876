import type { CreateArea } from './core/area.ts';

/** The areas of the service; each has a folder or file of its own. */
export const areas: readonly CreateArea[] = [];
