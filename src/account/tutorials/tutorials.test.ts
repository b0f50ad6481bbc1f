import { expect, test, vi } from 'vitest';
import { createTutorialFetcher, outsideDocumentOf, type TutorialEntry } from './tutorials';

const published = {
  success: true,
  data: { categories: [{ name: '入门', tutorials: [{ id: 1, type: 'pdf' }] }] },
};

test('tutorials are asked for once at a time, kept five minutes, and kept through a failure', async () => {
  let time = 0;
  const request = vi.fn<() => Promise<unknown>>(async () => published);
  const fetchTutorials = createTutorialFetcher(request, () => time);
  const [first] = await Promise.all([fetchTutorials(), fetchTutorials({ force: true })]);
  expect(first).toMatchObject([{ name: '入门', tutorials: [{ type: 'video', video_url: null }] }]);
  expect(request).toHaveBeenCalledTimes(1);

  request.mockResolvedValueOnce({ success: false }).mockRejectedValueOnce(new Error('offline'));
  expect(await fetchTutorials({ force: true })).toEqual([]);
  expect(await fetchTutorials({ force: true })).toEqual([]);
  time = 299_999;
  expect(await fetchTutorials()).toBe(first);

  time = 300_000;
  request.mockResolvedValueOnce({ success: true });
  expect(await fetchTutorials()).toEqual([]);
  expect(await fetchTutorials()).toEqual([]);
  expect(request).toHaveBeenCalledTimes(4);
});

test.each([
  [' https://team.feishu.cn/docx/a ', 'https://team.feishu.cn/docx/a'],
  ['https://team.feishu.cn/docx/a 是全文', undefined],
  ['https://notfeishu.cn/a', undefined],
  ['file://team.feishu.cn/a', undefined],
])('the outside document of "%s"', (content_md, link) => {
  const entry: TutorialEntry = { id: 1, title: '', type: 'markdown', content_md, video_url: null };
  expect(outsideDocumentOf(entry)).toBe(link);
});
