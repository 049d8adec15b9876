/** What is known of something, on one line: "漫展 · 5.1 周五 · 上海". */
export const joinParts = (...parts: readonly string[]): string => parts.filter(Boolean).join(' · ');
