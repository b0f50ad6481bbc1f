import { startGateways } from '@tests/builders/gateways';
import { production } from '@tests/builders/kouboProduction';
import { expect, test } from 'vitest';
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
