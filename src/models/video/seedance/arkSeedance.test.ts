/*
 * Checks the Ark adapter against a practice gateway, at home and overseas. The first test covers
 * which model name is tried and which refusal is told. The second builds up the storage settings
 * step by step, so its order matters: each stage relies on what was saved or registered before it.
 */
import { practiceKeys } from '@sandbox/storage/volcengineSignature';
import { startGateways } from '@tests/builders/gateways';
import { localReferences, modelRun } from '@tests/builders/modelRuns';
import { expect, test, vi } from 'vitest';
import { toOverseasTosConfig, writeOverseasTosConfig } from '../../ark/overseasStorage';
import type { ModelRequest } from '../../contract/generationParams';
import { arkModels } from '../../definitions/arkModels';
import { humanizeErrorText } from '../../errors/errorText';
import { arkSeedance } from './arkSeedance';

// Vitest lifts this above the imports, so the adapter too gets the replaced probes.
vi.mock('../../media/probes', () => import('@tests/builders/mediaProbes'));

const gateways = startGateways();
const config = arkModels['volcengine-seedance-2'] as never;
/**
 * `more` is spread last, so a test can override any field of the standard run.
 */
const submit = (more: Partial<ModelRequest> = {}) =>
  arkSeedance.callApi({ ...modelRun(config, 'IMG2VID'), apiKey: gateways.key, ...more });
const lastBody = async () => JSON.stringify((await gateways.tasks()).at(-1)?.body);

const unknownName = { error: { code: 'InvalidEndpointOrModel.NotFound', message: 'does not exist' } };

test('tries the next name of a model only when the first is unknown, and tells the first refusal', async () => {
  await submit();
  expect(await lastBody()).toContain('"doubao-seedance-2-0-260128"');
  const requests = async () => (await gateways.requests()).length;
  const refuse = (status: number, body: object, times: number) =>
    gateways.fail({ path: '/ark', kind: 'status', status, body, times });
  const before = await requests();
  await refuse(429, { error: { code: 'SetLimitExceeded', message: 'paused' } }, 1);
  expect(humanizeErrorText(await submit().catch(error => error))).toMatch(/火山方舟账户余额或免费额度不足/);
  // The fault covers one request, so a second name would have got through and raised the count.
  expect(await requests()).toBe(before);
  // Two refusals are planted for one submission. The next submission succeeds, so both were used
  // up, which shows that an unknown name leads on to another.
  await refuse(404, unknownName, 2);
  expect(humanizeErrorText(await submit().catch(error => error))).toMatch(/还没有开通这个模型/);
  await submit({ model: 'volcengine-seedance-2-5' });
  expect(await lastBody()).toContain('"doubao-seedance-2-5-260628"');
});

test('overseas, references go into the own bucket, and a face is registered once', async () => {
  // A base that differs from the default one is what makes the adapter treat the request as
  // overseas.
  const overseas = { apiEndpoint: `${gateways.address}/ark-overseas/api/v3` };
  const storage = (fields: object) =>
    writeOverseasTosConfig(toOverseasTosConfig({ bucket: 'storage', ...fields }));
  await storage({});
  // Only the bucket is set so far, and the message has to list the four fields that are still
  // missing.
  await expect(submit(overseas)).rejects.toThrow('缺少：Access Key ID、Access Key Secret、Region、Endpoint');

  const complete = { ...practiceKeys, region: 'ap-southeast-1', endpoint: gateways.address };
  await storage(complete);
  await submit(overseas);
  expect(await lastBody()).toContain('/volcengine-refs/');
  // The bucket alone is enough for ordinary references, but faces also need a portrait group.
  await expect(submit({ ...overseas, containsFace: true })).rejects.toThrow('虚拟人像资产组 ID');

  await storage({ ...complete, portraitGroupId: 'group-1' });
  const assetOfRun = () =>
    submit({ ...overseas, containsFace: true }).then(
      async () => /asset:\/\/asset-\w+/.exec(await lastBody())?.[0],
    );
  const first = await assetOfRun();
  expect(first).toBeDefined();
  // The same asset id on the second run shows that the picture wasn't registered again.
  expect(await assetOfRun()).toBe(first);
  // Three a minute: the others wait for their turn.
  const referenceImages = localReferences('image', 6);
  await submit({ ...overseas, containsFace: true, referenceImages });
  expect((await lastBody()).match(/asset:\/\/asset-/g)).toHaveLength(6);
  const { arkAssets } = gateways.site;
  // Fills the practice library directly, so that new pictures find no room.
  for (let Id = 0; Id < 50; Id++) arkAssets[Id] = { Id: String(Id), Status: 'Active' };
  const another = submit({ ...overseas, containsFace: true, referenceImages: localReferences('image', 7) });
  await expect(another).rejects.toThrow('虚拟人像资产库已满');
});
