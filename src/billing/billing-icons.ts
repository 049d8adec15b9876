/*
 * Holds the coin icon as a list of drawing commands.
 */
import type { IconCommands } from '../ui/look/icons.tsx';

export const coin: IconCommands = [
  'c:12,12,9',
  'p:M15 9.5c-.6-1-1.7-1.5-3-1.5-1.7 0-3 .9-3 2s1.3 1.7 3 2 3 .9 3 2-1.3 2-3 2c-1.3 0-2.4-.5-3-1.5M12 6v12',
];
