/*
 * Gives the form check a complete film form with one change per row, and expects the reason that
 * the user reads, or an empty text for no change.
 */
import { expect, test } from 'vitest';
import { validateVideoAvatarForm } from './filmForm';

const ready = {
  name: '主持人阿水',
  voiceId: 'Deep_Voice_Man',
  videoUrl: 'https://cdn.test/me.mp4',
  coverUrl: 'https://cdn.test/me.jpg',
  videoSec: 12,
};

test.each([
  [{}, ''],
  [{ videoUrl: '' }, '还没有出镜视频，请选择一个本地文件。'],
  [{ videoUrl: 'C:\\me.mp4' }, '出镜视频要用公网地址（http/https），服务器无法读取本机路径。'],
  [{ videoSec: 0 }, '量不出这段视频的时长。请换一段视频，或重新选一次。'],
  [{ coverUrl: '' }, '封面还没取好，请重新选择一次视频。'],
  [{ name: '  ' }, '还没给数字人起名字。'],
  [{ voiceId: '' }, '还没选音色。选一个，底片就用它来读台词。'],
])('a film with %j', (changes, reason) => {
  // False keeps the taken name out of play.
  expect(validateVideoAvatarForm({ ...ready, ...changes }, false)).toBe(reason);
});
