/*
 * Checks the pure helpers behind the home: relative times, searching and sorting of projects, the
 * choice of cover pictures and the cleaning of a contact id. Times are measured from one fixed
 * moment, so the results don't depend on the day of the run.
 */
import { group, node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { formatRelativeTime, formatTimeSinceDeletion } from '@/common/relativeTime';
import type { ProjectListEntry } from '@/storage/projects/records';
import { coverCandidates } from './cover/coverCandidates';
import { listProjects, type SortKey } from './listing';
import { contactId } from './titleBar/contactConfig';

const minute = 60_000;
const day = 24 * 60 * minute;
/**
 * Months count from 0, so this is noon on 26 December in local time.
 */
const now = new Date(2026, 11, 26, 12).getTime();

// Days follow the calendar, not blocks of 24 hours: 37 hours before noon on the 26th is 23:00 on
// the 24th, hence two days ago. The first row lies in the future and still reads as just now.
test.each([
  [-day, '刚刚'],
  [minute - 1, '刚刚'],
  [59 * minute, '59 分钟前'],
  [23 * 60 * minute, '23 小时前'],
  [day, '昨天'],
  [37 * 60 * minute, '2 天前'],
  [6 * day, '6 天前'],
  [13 * day, '上周'],
  [14 * day, '12月12日'],
])('%d ms ago is %s', (ago, text) => {
  expect(formatRelativeTime(now - ago, now)).toBe(text);
});

// Unlike the list above, one day stays "1 天前" here, and 20 days don't turn into a date.
test('deletions are counted in days, however long ago', () => {
  const texts = [59_000, 5 * minute, day, 20 * day].map(ago => formatTimeSinceDeletion(now - ago, now));
  expect(texts).toEqual(['刚刚', '5 分钟前', '1 天前', '20 天前']);
});

test('projects are found by a part of their name and sorted as people count and spell', () => {
  // The array index serves as the node count, so "第 10 集" has 0 nodes and "第 2 集" has 2, which
  // decides the descending order below.
  const projects = ['第 10 集', 'Ad 茶', '第 2 集', '海报'].map(
    (name, nodeCount): ProjectListEntry => ({ id: name, name, nodeCount, lastModified: 0, systemId: '' }),
  );
  const list = (query: string, key: SortKey, dir: 'asc' | 'desc' = 'asc') =>
    listProjects(projects, query, { key, dir }).map(({ name }) => name);
  // A query of blanks counts as empty and finds all projects.
  expect(list('  ', 'name')).toEqual(['第 2 集', '第 10 集', '海报', 'Ad 茶']);
  expect(list(' ad', 'name')).toEqual(['Ad 茶']);
  expect(list('集', 'nodes', 'desc')).toEqual(['第 2 集', '第 10 集']);
});

test('each picture of a project is offered once as its cover', () => {
  // Node a shows that the thumbnail wins over the image, and b that the selected index counts.
  // Node c repeats the picture of a and is dropped; the group and d have no picture.
  const nodes = [
    group('g'),
    node('a', { thumbnail: 'small', image: 'large' }),
    node('b', { images: ['0', '1', '2'], selectedImageIndex: 2 }),
    node('c', { image: 'small' }),
    node('d', { mode: 'TEXT' }),
  ];
  expect(coverCandidates(nodes)).toEqual([
    { nodeId: 'a', url: 'small' },
    { nodeId: 'b', url: '2' },
  ]);
});

test('a contact is shown and copied as the bare id', () => {
  expect(['微信号： tavrel', '微信号:tavrel', 'tavrel'].map(contactId)).toEqual([
    'tavrel',
    'tavrel',
    'tavrel',
  ]);
});
