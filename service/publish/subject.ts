/*
 * Turns the tags of several works into lists of distinct names, which the caption and video
 * writers put into their phrases.
 */
import { type Tag, tagLine } from '../catalog/tags.ts';
import type { Work } from '../works/work.ts';

/** The names of the works' tags, each once. */
export interface Subject {
  readonly characters: readonly string[];
  /** The stories that the characters come from. */
  readonly stories: readonly string[];
  readonly scenes: readonly string[];
  readonly poses: readonly string[];
  readonly looks: readonly string[];
}

/**
 * A line runs from root to leaf. Under 角色, a line of three names gives line[1] as the story and
 * the last as the character; a line of two gives a character without a story, and a bare root
 * gives nothing.
 */
export function subjectOf(tags: readonly Tag[], works: readonly Work[]): Subject {
  const lines = works.flatMap((work) => work.tags.map((id) => tagLine(tags, id).map((tag) => tag.name_zh)));
  const below = (root: string) => lines.filter((line) => line[0] === root && line.length > 1);
  const names = (root: string) => [...new Set(below(root).map((line) => line.at(-1)!))];
  return {
    characters: names('角色'),
    stories: [...new Set(below('角色').flatMap((line) => (line.length > 2 ? line[1]! : [])))],
    scenes: names('场景'),
    poses: names('姿势'),
    looks: names('风格'),
  };
}
