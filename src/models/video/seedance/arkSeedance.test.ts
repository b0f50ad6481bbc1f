import { practiceKeys } from '@sandbox/storage/volcengineSignature';
import { startGateways } from '@tests/builders/gateways';
import { modelRun } from '@tests/builders/modelRuns';
import { expect, test, vi } from 'vitest';
import { toOverseasTosConfig, writeOverseasTosConfig } from '../../ark/overseasStorage';
import type { GenerationParams } from '../../contract/generationParams';
import { arkModels } from '../../definitions/arkModels';
import { arkSeedance } from './arkSeedance';

vi.mock('../../media/probes', () => import('@tests/builders/mediaProbes'));

const gateways = startGateways();
const config = arkModels['volcengine-seedance-2'] as never;
const submit = (more: Partial<GenerationParams> = {}) =>
  arkSeedance.callApi({ ...modelRun(config, 'IMG2VID'), apiKey: gateways.key, ...more });
const lastBody = async () => JSON.stringify((await gateways.tasks()).at(-1)?.body);

test('tries the next name of a model after a refusal, and tells every refusal', async () => {
  await submit();
  expect(await lastBody()).toContain('"doubao-seedance-2-0"');
  await gateways.fail({ path: '/ark', kind: 'status', status: 404, body: { error: { message: '未开通' } } });
  await expect(submit()).rejects.toThrow(/^火山方舟 Seedance 提交失败: \S+-260128: 未开通 \| \S+: 未开通/);
  await expect(submit({ model: 'volcengine-seedance-2-5' })).rejects.toThrow('仅海外服务域名可用');
});

test('overseas, references go into the own bucket, and a face is registered once', async () => {
  const overseas = { apiEndpoint: `${gateways.address}/ark-overseas/api/v3` };
  const storage = (fields: object) =>
    writeOverseasTosConfig(toOverseasTosConfig({ bucket: 'storage', ...fields }));
  await storage({});
  await expect(submit(overseas)).rejects.toThrow('缺少：Access Key ID、Access Key Secret、Region、Endpoint');

  const complete = { ...practiceKeys, region: 'ap-southeast-1', endpoint: gateways.address };
  await storage(complete);
  await submit(overseas);
  expect(await lastBody()).toContain('/volcengine-refs/');
  await expect(submit({ ...overseas, containsFace: true })).rejects.toThrow('虚拟人像资产组 ID');

  await storage({ ...complete, portraitGroupId: 'group-1' });
  const assetOfRun = () =>
    submit({ ...overseas, containsFace: true }).then(
      async () => /asset:\/\/asset-\w+/.exec(await lastBody())?.[0],
    );
  const first = await assetOfRun();
  expect(first).toBeDefined();
  expect(await assetOfRun()).toBe(first);
});
