/*
 * Checks in a browser that the list falls back a page when its last page becomes empty.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { marketChanges } from '../../changes';
import { HubList, hubPageSize, useHubPages } from './HubList';

/**
 * One more than two full pages: with 20 to a page that makes 41, so page 3 holds a single row.
 */
const works = Array.from({ length: 2 * hubPageSize + 1 }, (_, index) => `作品 ${index + 1}`);
const load = async ({ page: number }: { page: number }) => ({
  items: works.slice((number - 1) * hubPageSize, number * hubPageSize),
  total: works.length,
});

function Works() {
  return (
    <HubList list={useHubPages(load)} emptyText="没有">
      {work => <p key={work}>{work}</p>}
    </HubList>
  );
}

test('when the last row of the last page is taken away, the page before it shows', async () => {
  await render(<Works />);
  for (const name of ['作品 21', '作品 41']) {
    await page.getByRole('button', { name: '下一页' }).last().click();
    await expect.element(page.getByText(name)).toBeVisible();
  }
  // load reads this same array, so its next answer counts 40 works and has no rows for page 3.
  works.pop();
  marketChanges.call();
  await expect.element(page.getByText('作品 40')).toBeVisible();
});
