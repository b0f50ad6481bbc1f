import { startGateways } from '@tests/builders/gateways';
import { production } from '@tests/builders/kouboProduction';
import { orderDevice } from '@tests/builders/orderBook';
import { expect, test, vi } from 'vitest';
import { credentialNames } from '@/common/settings';
import { saveCredential } from '@/platform/credentials';
import { runKouboScriptStage } from './scriptStage';

const gateways = startGateways();

test('a rewrite names a film that has no title, and leaves a name that was typed alone', async () => {
  await saveCredential(credentialNames.parloKey, gateways.key);
  await gateways.fail({ path: '/v1', kind: 'says', text: '！改好了。第二句。' });
  const node = production();
  const rewriteOf = (title: string) =>
    runKouboScriptStage(node.run(), { mode: 'rewrite', draft: { text: '原来的一句。', title } });
  await rewriteOf('');
  expect(node.state.stages.script.output).toMatchObject({ title: '改好了', titleAuto: true });
  await rewriteOf('我的标题');
  expect(node.state.stages.script.output).toMatchObject({ title: '我的标题', titleAuto: false });
  await rewriteOf('');
  expect(node.state.stages.script.output).toMatchObject({ title: '改好了', titleAuto: true });
});

test('a model that has written nothing is told as such, and nobody is asked whether it was charged', async () => {
  await saveCredential(credentialNames.parloKey, gateways.key);
  await gateways.fail({ path: '/v1', kind: 'says', text: '好的：<text>\n</text>', times: 1 });
  const node = production();
  const draft = { text: '原来的一句。', title: '' };
  await runKouboScriptStage(node.run(), { mode: 'rewrite', draft });
  expect(node.state.stages.script.error).toBe('模型未返回内容，请重试');
});

test('a rewriting that the studio was closed over arrives as it was asked for, and is paid for once', async () => {
  await saveCredential(credentialNames.parloKey, gateways.key);
  await gateways.fail({ path: '/v1', kind: 'says', text: '改好了。第二句。' });
  const node = production();
  await runKouboScriptStage(node.run(), { mode: 'manual', text: '保存的一句。', title: '我的标题' });
  const device = orderDevice();
  const page = device.openPage();
  const { land, ...run } = node.run();
  const dying = vi.fn(() => new Promise<never>(() => {}));
  const request = { mode: 'rewrite', instruction: '改短', draft: { text: '草稿。', title: '' } } as const;
  void runKouboScriptStage(
    { ...run, book: page.book, land: outcome => (outcome.write?.output ? dying() : land(outcome)) },
    request,
  );
  await vi.waitFor(() => expect(dying).toHaveBeenCalled(), 10_000);
  page.kill();
  const asked = (await gateways.requests()).length;
  await runKouboScriptStage({ ...node.run(undefined, true), book: device.openPage().book });
  expect(node.state.stages.script).toMatchObject({
    status: 'done',
    output: { text: '改好了。第二句。', title: '我的标题' },
  });
  expect(await gateways.requests()).toHaveLength(asked);
});
