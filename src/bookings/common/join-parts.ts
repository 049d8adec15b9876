/** What is known of something, on one line: "漫展 · 5.1 周五 · 上海". */
export const joinParts = (...parts: readonly string[]): string => parts.filter(Boolean).join(' · ');

/** The same without dots: "14:00 买胶带", "5.1 周五 14:00". */
export const joinWords = (...words: readonly string[]): string => words.filter(Boolean).join(' ');
