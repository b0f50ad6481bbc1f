/*
 * Checks when a preset loses its link to a plaza work: a list shorter than 100 that lacks the id
 * clears it, while a full or unloaded list keeps it.
 */
import { expect, test } from 'vitest';
import type { PlazaWork } from '../plaza';
import { withPresentWork } from './share';

const works = (count: number): PlazaWork[] =>
  Array.from({ length: count }, (_, at) => ({ id: `w${at}`, review_status: 'approved' }));

test.each([
  ['still there', works(3), 'w1', 'w1'],
  ['deleted', works(3), 'gone', undefined],
  ['behind the first hundred, perhaps', works(100), 'gone', 'gone'],
  ['not looked up yet', undefined, 'gone', 'gone'],
])('a work that is %s', (_, list, sharedTemplateId, expected) => {
  expect(withPresentWork({ sharedTemplateId }, list).sharedTemplateId).toBe(expected);
});
