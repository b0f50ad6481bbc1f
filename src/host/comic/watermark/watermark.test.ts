/*
 * Tests the watermark handler through its channel, with a shell script in place of the real
 * program. The bytes of a test picture are a plain word, and the script chooses by that word
 * whether to clean, complain, write nothing or hang. The last test calls `runWatermarkTool`
 * directly, to set its time limits.
 */
import { chmod, readdir, readFile } from 'node:fs/promises';
import { openHostFiles } from '@tests/builders/hostFiles';
import { expect, test } from 'vitest';
import { toPlatformFilePath } from '@/common/assetUrl';
import { noWatermarkTool, type WatermarkAnswer } from '@/common/bridge/comicApi';
import { type Caller, createChannels } from '../../channels';
import { registerComicWatermarkHandler } from './removeWatermarks';
import { runWatermarkTool } from './runTool';

const caller: Caller = { id: 'page', push: () => {}, onGone: () => () => {} };

/** Stands in for the program: what it does depends on the picture. */
const tool = `#!/bin/sh
case "$(cat "$2")" in
  clean) echo "No watermark detected"; exit 1 ;;
  broken) echo "bad picture" >&2; exit 3 ;;
  lazy) exit 0 ;;
  slow) sleep 9 ;;
  *) printf 'cleaned ' > "$4"; cat "$2" >> "$4" ;;
esac
`;

async function openTool() {
  const files = await openHostFiles();
  // The script relies on the order of the arguments: `$2` is the input path and `$4` the output
  // path.
  const path = await files.put('tool', tool);
  await chmod(path, 0o755);
  let toolPath: string | undefined = path;
  const channels = createChannels();
  registerComicWatermarkHandler(channels, files.services, () => toolPath);
  return {
    ...files,
    path,
    // The handler asks for the path at each request, so the tool can vanish after registration.
    withoutTool() {
      toolPath = undefined;
    },
    remove: (...pictures: string[]) =>
      channels.call(caller, 'comic:removeWatermarks', [
        {
          pages: pictures.map((picture, index) => ({
            id: `p${index + 1}`,
            pageNo: index + 1,
            image: `asset://${picture}.png`,
            imageData: Buffer.from(picture),
            status: 'done',
            promptSnapshot: 'a lighthouse',
            history: [{ id: 'earlier', image: 'asset://old.png' }],
          })),
        },
      ]) as Promise<WatermarkAnswer>,
  };
}

test('each page is cleaned, skipped or failed by itself, and the earlier picture is kept', async () => {
  const { remove, paths } = await openTool();
  // `marked` matches no named case and is cleaned. The empty picture fails before the tool is
  // started; `lazy` fails because exit code 0 comes without a file.
  const answer = await remove('marked', 'clean', 'broken', 'lazy', '');
  expect(answer).toMatchObject({
    ok: false,
    processed: 1,
    failed: 3,
    skipped: [{ pageId: 'p2', pageNo: 2 }],
  });
  expect(answer.errors.map(({ pageNo, error }) => [pageNo, error])).toEqual([
    [3, '去水印工具执行失败：bad picture'],
    [4, '去水印工具未生成 output.png'],
    [5, '当前页图片数据为空'],
  ]);
  const [page] = answer.pages;
  expect(await readFile(toPlatformFilePath(page?.image ?? '', 'linux'), 'utf8')).toBe('cleaned marked');
  expect(page?.history).toMatchObject([
    { image: 'asset://marked.png', source: '去水印', promptSnapshot: 'a lighthouse' },
    { id: 'earlier' },
  ]);
  // The work folders are gone for the failed pages too.
  expect(await readdir(paths.jobs)).toEqual([]);
});

test('an empty request tells whether the program is there', async () => {
  const { remove, withoutTool } = await openTool();
  expect(await remove()).toMatchObject({ ok: true, pages: [] });
  withoutTool();
  expect(await remove()).toMatchObject({ ok: false, error: noWatermarkTool });
  // The request fails before its first page, so `failed` is the number of pages sent.
  expect(await remove('marked')).toMatchObject({ error: noWatermarkTool, failed: 1 });
});

test('a program that takes too long is ended', async () => {
  const { path, put, folder } = await openTool();
  const inputPath = await put('slow.png', 'slow');
  // The script would sleep for nine seconds. Killing the shell can leave `sleep` holding the
  // output open, so the run must end without waiting for that.
  const run = {
    toolPath: path,
    inputPath,
    outputPath: `${folder}/out.png`,
    timeoutMs: 100,
    killGraceMs: 100,
  };
  await expect(runWatermarkTool(run)).rejects.toThrow('去水印工具执行超时（100ms）');
});
