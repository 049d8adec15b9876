import type { Credits } from './credits.ts';

const day = 24 * 60 * 60_000;

const demo = 1001;
const member = 1010;
const formerMember = 1011;
const spent = 1012;

/** Creators whose cards have looks for members. */
const creators = [1102, 1103, 1104, 1105];

/** When the memberships of the sample accounts end. */
export const sampleMembers = (now: number): Record<string, number> => ({
  ...Object.fromEntries(creators.map((id) => [id, now + 300 * day])),
  [member]: now + 200 * day,
  [formerMember]: now - 12 * day,
});

/** What the sample accounts have bought and used; `at` gives the credits as they were written at that time. */
export function fillSampleCredits(at: (time: number) => Credits, now: number): void {
  const topUp = (userId: number, daysAgo: number, amount: number) =>
    at(now - daysAgo * day).topUp(userId, amount);
  const use = (userId: number, daysAgo: number, task: string, used: number) => {
    const credits = at(now - daysAgo * day);
    credits.settle(credits.hold(userId, task, `sample-${daysAgo}`), used);
  };

  topUp(demo, 40, 200);
  use(demo, 33, 'pose_analysis', 6);
  use(demo, 12, 'publish_caption', 9);

  // Enough records for three pages.
  topUp(member, 90, 500);
  for (let daysAgo = 88; daysAgo > 0; daysAgo -= 4)
    use(member, daysAgo, 'publish_caption', 7 + (daysAgo % 5));

  topUp(formerMember, 60, 30);
  use(formerMember, 20, 'shoot_plan_polish', 4);

  topUp(spent, 15, 16);
  use(spent, 9, 'pose_analysis', 8);
  use(spent, 8, 'pose_analysis', 8);
}
