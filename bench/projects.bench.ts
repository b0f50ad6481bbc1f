import { longestTask } from './longestTask';
import { compareTimes, median, printVerdict } from './measure';
import { withSourcePage } from './sourcePage';

await withSourcePage('projects.page.ts', async (run, page) => {
  await run('prepareProject()');
  const pauses: { whole: number; change: number; put: number }[] = [];
  for (let round = 0; round < 5; round++) {
    await run('drawCanvas()');
    const whole = await longestTask(page, () => run('save()'), 'wall');
    await run('changeOneNode()');
    const change = await longestTask(page, () => run('save()'), 'wall');
    pauses.push({ whole, change, put: await longestTask(page, () => run('put()'), 'wall') });
  }
  const pauseOf = (kind: 'whole' | 'change' | 'put') => Math.round(median(pauses.map(pause => pause[kind])));
  printVerdict(
    `projects: saving 5,000 nodes and 8,000 edges holds the page for ${pauseOf('whole')} ms at a time, and for ` +
      `${pauseOf('change')} ms after one change (limit 50 ms; written to its database by the page: ${pauseOf('put')} ms)`,
    Math.max(pauseOf('whole'), pauseOf('change')) <= 50,
  );

  await run('keepAsText()');
  await compareTimes({
    name: 'projects: opening 5,000 nodes and 8,000 edges',
    limit: 2,
    reference: 'reading and parsing the same JSON from the page’s database',
    ours: () => run<number>('timeOpening()'),
    theirs: () => run<number>('timeParsing()'),
  });
});
