import { videoClip } from '@tests/builders/cut';
import { openCut } from '@tests/builders/openCut';
import { expect, test, vi } from 'vitest';
import { reasonToStayOpen } from '../bridge/activities';
import { BridgeError, type WorkbenchBridge } from '../bridge/bridgeClient';
import type { ExportResult } from '../model/exports';
import { deliverExport, pickExportSavePath } from './delivery';
import { useExportDialogStore } from './exportDialogStore';
import { closeExportDialog, runExport } from './runExport';

const bridgeOver = (call: (method: string) => unknown) =>
  ({ call: async (method: string) => call(method) }) as unknown as WorkbenchBridge;

const answering = (answer: unknown) =>
  bridgeOver(() => (answer instanceof Error ? Promise.reject(answer) : answer));

const downloaded = '无法保存到所选位置，成片已改为下载';

test.each<[unknown, string[]]>([
  [{ canvas: { ok: true }, device: { ok: true } }, ['成片已放入画布', '已保存到 /a.mp4']],
  [{ canvas: { ok: true }, device: { ok: false, warning: '磁盘已满' } }, ['成片已放入画布', '磁盘已满']],
  [undefined, ['成片无法插入画布', '成片无法保存到本机', downloaded]],
  [new BridgeError('TIMEOUT', ''), [downloaded]],
])('only a film that reached no destination is downloaded: %j', async (answer, texts) => {
  const download = vi.fn();
  const { messages } = await deliverExport({
    bridge: answering(answer),
    buffer: new Blob(),
    filename: 'a.mp4',
    mimeType: 'video/mp4',
    destinations: { canvas: true, devicePath: '/a.mp4' },
    download,
  });
  expect(messages.map(({ text }) => text)).toEqual(texts);
  expect(download).toHaveBeenCalledTimes(texts.includes(downloaded) ? 1 : 0);
});

test.each<[unknown, object]>([
  [{ path: null }, { kind: 'cancelled' }],
  [{ path: '' }, { kind: 'failed' }],
  [new BridgeError('HOST_ERROR', '没有对话框'), { kind: 'failed', message: '没有对话框' }],
])('a pick that gives no path: %j', async (answer, outcome) => {
  expect(await pickExportSavePath(answering(answer), { filename: 'a.mp4', extension: 'mp4' })).toMatchObject(
    outcome,
  );
});

/** Each step waits until the test answers it. */
function startRun(device = false) {
  const editor = openCut({ main: [videoClip('a')] });
  const steps: string[] = [];
  let answer: (value: never) => void = () => {};
  const wait = (step: string) =>
    new Promise<never>(resolve => {
      steps.push(step);
      answer = resolve;
    });
  vi.spyOn(editor.renderer, 'exportProject').mockImplementation(() => wait('engine'));
  const options = { format: 'mp4', quality: 'high', includeAudio: true } as const;
  const run = () =>
    runExport({ editor, bridge: bridgeOver(wait), options, destinations: { canvas: true, device } });
  return { editor, steps, run, ended: run(), answer: (value: unknown) => answer(value as never) };
}

const film: ExportResult = { success: true, buffer: new Blob() };

test('no second run starts, and the page stays, until the delivery has ended', async () => {
  const { editor, steps, run, ended, answer } = startRun();
  answer(film);
  await expect.poll(() => steps).toContain('export.deliver');
  closeExportDialog(editor);
  await run();
  expect(steps).toEqual(['engine', 'export.deliver']);
  expect(reasonToStayOpen()).toContain('正在导出');
  answer({ canvas: { ok: true } });
  await ended;
  expect([useExportDialogStore.getState().stage, reasonToStayOpen()]).toEqual(['idle', undefined]);
});

test.each<[string, unknown]>([
  ['export.pickSavePath', { path: '/a.mp4' }],
  ['engine', film],
  ['engine', { success: false, error: '晚到的错误' }],
])('a dialog that is closed during %s leaves nothing of its run', async (step, lateAnswer) => {
  const { editor, steps, run, ended, answer } = startRun(step !== 'engine');
  closeExportDialog(editor);
  await run();
  answer(lateAnswer);
  await ended;
  expect(steps).toEqual([step]);
  expect(editor.project.getExportState().result).toBeNull();
});
