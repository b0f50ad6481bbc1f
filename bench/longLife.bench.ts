/*
 * Checks that work on long lists costs about as much per entry as on short ones, and that a look
 * at settled projects neither blocks the page nor reports changes. All calls go to one page, whose
 * module keeps state between them: the projects must be linked before the looks are timed, and the
 * announcements are counted after them.
 */
import { longestTask } from './longestTask';
import { compareTimes, median, printVerdict } from './measure';
import { withSourcePage } from './sourcePage';

/** What grows with the years: each entry of a long list may cost what it costs in a short one. */
await withSourcePage('longLife.page.ts', async (run, page) => {
  await compareTimes({
    name: 'long life: a start that looks for unlisted projects, 2,000 of them',
    limit: 2,
    reference: 'a hundred starts with 20 projects',
    // Both sides handle 2,000 projects in all, 1 × 2,000 and 100 × 20, so the ratio compares the
    // cost per project.
    ours: () => run<number>('timeHealing(2000, 1)'),
    theirs: () => run<number>('timeHealing(20, 100)'),
  });
  // A run to warm up; its time is dropped.
  await run('timePulling(60)');
  const [few, many] = [await run<number>('timePulling(60)'), await run<number>('timePulling(6000)')];
  // If 60 items take 6 ms and 6,000 take 900 ms, that is 0.15 against 0.1 ms each, a growth of
  // 1.5.
  const growth = many / 6000 / (few / 60);
  printVerdict(
    `long life: each of 6,000 library items that a new device takes in: ${growth.toFixed(2)} × each of 60 (limit 2; ` +
      `${Math.round(many)} ms for all)`,
    growth <= 2,
  );

  await run('linkProjects(2000)');
  const pauses: number[] = [];
  for (let round = 0; round < 5; round++) pauses.push(await longestTask(page, () => run('lookAtLinked()')));
  const pause = Math.round(median(pauses));
  printVerdict(
    `long life: a look at 2,000 linked projects at rest holds the page for ${pause} ms at a time, and tells the home of ` +
      `it ${await run<number>('countAnnouncements()')} times (limit 50 ms and none)`,
    pause <= 50 && (await run<number>('countAnnouncements()')) === 0,
  );
});
