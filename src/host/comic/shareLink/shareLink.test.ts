/*
 * Tests the way from a pasted text to the words of a film. The first tests call the parsing,
 * cleaning and choosing functions directly, one of them with very long pages. The last two run the
 * whole extraction, against a local service that plays the platforms and a shell script that plays
 * yt-dlp.
 */
import { chmod } from 'node:fs/promises';
import { openHostFiles } from '@tests/builders/hostFiles';
import { startService } from '@tests/builders/service';
import { expect, test } from 'vitest';
import type { Installation } from '../../installation';
import { cleanCopyText, pickCopyText } from './copyText';
import { extractShareLinkCopy } from './extractCopy';
import { collectPageTexts } from './pageTexts';
import { parseShareLink } from './platforms';

test.each([
  ['看看【海边的灯塔】https://v.douyin.com/iRNB_o5u/，太好看了', 'https://v.douyin.com/iRNB_o5u/', '抖音'],
  ['HTTPS://www.KUAISHOU.com./f/X-1）。', 'https://www.kuaishou.com./f/X-1', '快手'],
  ['http://xhslink.com/a/b 复制后打开小红书', 'http://xhslink.com/a/b', '小红书'],
])('%s', (text, address, platform) => {
  // The full-width comma and bracket end the first two links, as the pattern stops at the first
  // character that isn't ASCII. `URL` lowers scheme and host but keeps the case of the path, and
  // the dot behind the host stays.
  const link = parseShareLink(text);
  expect([link.url.href, link.platform]).toEqual([address, platform]);
});

test.each([
  ['https://notdouyin.com/a', /目前仅支持/],
  ['v.douyin.com/abc', /有效的短视频分享链接/],
  [undefined, /有效的短视频分享链接/],
])('%s is no share link', (text, why) => {
  // The first host ends like a known domain, but without the dot that makes a subdomain. The
  // second text has no scheme and so doesn't parse as a URL; undefined is read as an empty text.
  expect(() => parseShareLink(text)).toThrow(why);
});

test('what a platform adds to a text goes, and the longest text follows the title', () => {
  const caption = '灯塔守护人每天傍晚点亮灯，等一艘再也没有回来的船 &amp; 一只猫';
  const tail = ' - 海边来信于20260102发布在抖音，已经收获了12个喜欢';
  expect(cleanCopyText(`<b>${caption}</b>${tail}`)).toBe(caption.replace('&amp;', '&'));
  expect(cleanCopyText('复制此链接，打开抖音看看 灯塔的故事 - 抖音')).toBe('灯塔的故事');
  // Three of these drop out as unusable: a bare platform name, a text of seven characters where
  // eight are needed, and a note on the sound. The last one is part of the caption before it. That
  // leaves a title of exactly eight characters, and the caption.
  const texts = [
    '抖音',
    '七个字的标题呢',
    '@海边 创作的原声一段音乐',
    '灯塔守护人的故事',
    caption,
    '灯塔守护人每天傍晚点亮灯',
  ];
  expect(pickCopyText(texts)).toEqual({
    text: `灯塔守护人的故事\n\n${caption.replace('&amp;', '&')}`,
    title: '灯塔守护人的故事',
  });
});

test.each([
  '<',
  '<meta ',
  '<meta a="',
  '<meta x=\'"desc":"',
  '"desc":"\\',
  "'title' :",
  '<title',
  'a-',
  '复制链接',
  ' ',
])('a page of 2 MB that repeats %j is read at once', piece => {
  const started = performance.now();
  // The length is the most that `fetchPage` keeps of a page. `repeat` drops the fraction where a
  // piece doesn't divide it evenly.
  pickCopyText(collectPageTexts(`<title>${piece.repeat(2_000_000 / piece.length)}`));
  // Seconds, or minutes, where a pattern looks at the same text again and again.
  expect(performance.now() - started).toBeLessThan(2000);
});

/**
 * Keyed by host, path and query, as the `{Host}` template below puts the host in front of the
 * path.
 */
const pages: Record<string, object> = {
  '/v.douyin.com/short': { status: 302, headers: { location: 'https://www.douyin.com/video/77?a=1' } },
  '/www.douyin.com/video/77?a=1': { body: '<title>抖音</title>' },
  '/www.iesdouyin.com/share/video/77/': {
    body: '<META content="灯塔守护人 > 每天傍晚点亮灯" property="og:description"><script>{"desc":"等一艘\\u518d也没有回来的船"}',
  },
  '/v.douyin.com/expired': { status: 302, headers: { location: 'https://www.douyin.com/' } },
  '/www.douyin.com/': { body: '<title>记录美好生活的平台首页</title>' },
  '/v.douyin.com/inside': { status: 302, headers: { location: 'http://10.0.0.1/' } },
  '/v.douyin.com/round': { status: 302, headers: { location: 'https://v.douyin.com/round' } },
  '/v.douyin.com/silent': { body: '<title>抖音</title>' },
};

test('the words come from the public page, and a failure says why', async () => {
  await using service = await startService(({ path }) => pages[path] ?? { status: 404 });
  const installation = { sharePages: `${service.address}/{Host}` } as Installation;
  const ask = (name: string) =>
    extractShareLinkCopy(`https://v.douyin.com/${name}`, { installation, ytDlpPath: undefined });
  // The short link ends at a page that only names the platform. Its number 77 leads to the plainer
  // page, which gives two texts: the description has 15 characters and becomes the main text, the
  // script's has 11 and leads.
  expect(await ask('short')).toEqual({
    ok: true,
    text: '等一艘再也没有回来的船\n\n灯塔守护人 > 每天傍晚点亮灯',
    title: '灯塔守护人 > 每天傍晚点亮灯',
    platform: '抖音',
    source: 'web',
  });
  for (const [name, why] of [
    ['expired', '跳转到了平台首页'],
    ['inside', '10.0.0.1'],
    ['round', '重定向次数过多'],
    ['gone', 'HTTP 404'],
    ['silent', '链接中没有公开文案'],
  ] as const)
    expect(await ask(name)).toMatchObject({ ok: false, error: expect.stringContaining(why) });
});

test('yt-dlp is asked first', async () => {
  const { put } = await openHostFiles();
  await using service = await startService(() => ({ status: 500 }));
  // The page fails with a 500 here, so a text can only come from the script.
  const installation = { sharePages: `${service.address}/{Host}` } as Installation;
  const ask = async (script: string) => {
    const ytDlpPath = await put('yt-dlp', `#!/bin/sh\n${script}`);
    await chmod(ytDlpPath, 0o755);
    return extractShareLinkCopy('https://v.douyin.com/a', { installation, ytDlpPath });
  };
  const film = { title: '灯塔守护人的故事', description: '每天傍晚点亮灯，等一艘船' };
  expect(await ask(`echo '${JSON.stringify({ entries: [film] })}'`)).toMatchObject({
    text: `${film.title}\n\n${film.description}`,
    title: film.title,
    source: 'yt-dlp',
  });
  // Exit code 0 without output is a failure too. The page is asked next and fails as well, but the
  // first reason stays.
  expect(await ask('exit 0')).toMatchObject({ error: expect.stringContaining('yt-dlp 返回非零退出码') });
  expect(await ask('echo no film >&2; exit 1')).toMatchObject({ error: expect.stringContaining('no film') });
});
