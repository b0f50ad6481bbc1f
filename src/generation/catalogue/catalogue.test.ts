import { describe, expect, it } from 'vitest';
import { defaultTextModelCatalog } from '@/platform/features/textModels';
import { applyModelGroupsPatch, isBuiltInGroupId } from './groups/applyPatch';
import { listBuiltInGroups } from './groups/builtInGroups';
import {
  listImageModelOptions,
  listImg2ImgModelGroups,
  listPanoramaModelGroups,
  pickDefaultImageModel,
} from './groups/imageModelLists';
import { parseModelGroupsPatch } from './groups/parsePatch';
import { getCatalogModel, modelCatalog } from './modelCatalog';
import { chatModelFamily, getTextModelBrand } from './textModels/brands';
import { checkFileForModel, getModelFileCapabilities } from './textModels/fileCapabilities';

it('lists each model once, and each text model for both gateways', () => {
  expect(new Set(modelCatalog.map(({ id }) => id)).size).toBe(modelCatalog.length);
  const ids = ['gpt-5.5', 'parlo-gpt-5.5', 'volcengine-seed-2-0-pro', 'kling-advanced-lip-sync'];
  expect(ids.map(id => getCatalogModel(id)?.provider)).toEqual(['tavrel', 'parlo', 'volcengine', 'tavrel']);
});

describe('a patch of the groups', () => {
  const apply = (patch: object) =>
    applyModelGroupsPatch(parseModelGroupsPatch({ version: 1, ...patch }, isBuiltInGroupId));
  const members = (patch: object, groupId: string) =>
    apply(patch)
      .groups.find(({ id }) => id === groupId)
      ?.versions.map(({ id }) => id);
  const models = (...ids: string[]) => ids.map(id => ({ id }));

  it.each([
    { version: 2, groups: [{ id: 'parlo-kling', hidden: true }] },
    {
      groups: [null, { id: 'typo', name: '甲', mode: 'VIDEO' }, { id: 'custom-a', name: '甲' }],
      groupOrder: ['x', 3],
    },
  ])('changes nothing when it is unusable: %j', patch => {
    expect(apply(patch).groups).toEqual(listBuiltInGroups());
  });

  it('moves a model to the first group that claims it, and refuses strangers', () => {
    const wanted = models('parlo-omni-flash', 'parlo-image-2-lp', 'sora-2', 'gone', 'parlo-kling-pro');
    const patch = {
      groupOrder: ['custom-best'],
      groups: [
        { id: 'custom-best', name: '精选', mode: 'VIDEO', models: wanted },
        { id: 'parlo-vidu', models: models('parlo-kling-pro', 'parlo-vidu-q2-pro') },
      ],
    };
    expect(apply(patch).groups[0]).toMatchObject({ name: '精选', icon: 'video' });
    expect(members(patch, 'custom-best')).toEqual(['parlo-omni-flash', 'parlo-kling-pro']);
    expect(members(patch, 'parlo-vidu')).toEqual(['parlo-vidu-q2-pro']);
    expect(members(patch, 'parlo-omni')).toBeUndefined();
    expect(apply(patch).hiddenModelIds).toContain('parlo-vidu-q3-pro');
  });

  it('keeps a pinned model in its place unless it is named', () => {
    const groups = [{ id: 'parlo-seedance', models: models('parlo-seedance-2-5', 'parlo-seedance-2-0') }];
    expect(members({ groups }, 'parlo-seedance')?.[1]).toBe('parlo-seedance-2-5-ht');
    const hidden = [{ id: 'parlo-seedance-2-5-ht', hidden: true }];
    expect(members({ groups, models: hidden }, 'parlo-seedance')).toHaveLength(2);
  });

  it("shows what is hidden by default only when told so, and hides only the maker's models", () => {
    const { hiddenModelIds } = apply({
      groups: [{ id: 'parlo-gpt-image', models: models('parlo-gpt-image-2') }],
      models: [
        { id: 'parlo-banana-2-sp', hidden: false },
        { id: 'sora-2', hidden: true },
      ],
    });
    const ids = ['parlo-gpt-image-2', 'parlo-banana-2-sp', 'sora-2'];
    expect(ids.map(id => hiddenModelIds.has(id))).toEqual([true, false, false]);
  });
});

it('offers tools the visible image models that suit them', () => {
  const options = listImageModelOptions();
  expect(options.map(({ modelId }) => modelId)).not.toContain('parlo-banana-2-sp');
  expect(pickDefaultImageModel('gone', options)).toBe('parlo-image-2-lp');
  const unmarked = [3, 1, 1].map((sort, index) => ({ modelId: 'bca'.charAt(index), sort, isDefault: false }));
  expect(pickDefaultImageModel('gone', unmarked)).toBe('a');
  expect(listImg2ImgModelGroups().map(({ options }) => options[0]?.id)).toEqual([
    'parlo-image-2-lp',
    'parlo-banana-pro-lp',
  ]);
  const [bananas, ...others] = listPanoramaModelGroups('long-strip');
  expect(bananas?.options.slice(0, 2)).toMatchObject([
    { ratios: ['4:1', '8:1', '21:9', '16:9'] },
    { name: '香蕉2（官1）' },
  ]);
  expect(others.map(({ label }) => label)).not.toContain('万相');
});

describe('text models', () => {
  it('are known by brand and family', () => {
    const brands = ['parlo-claude-9', 'MINIMAX-9', 'other'].map(id =>
      getTextModelBrand(id, defaultTextModelCatalog),
    );
    expect(brands).toEqual(['Claude', 'MiniMax', undefined]);
    const families = [
      chatModelFamily('Claude-9'),
      chatModelFamily('GLM-9'),
      chatModelFamily('x', 'deepseek'),
    ];
    expect(families).toEqual(['其他', '国产', 'DEEPSEEK']);
  });

  it.each([
    ['other', 'a.png', 'image/png', 25, '文件大小 25.00MB 超过模型限制 20MB'],
    ['parlo-claude-opus-4-6', 'a.png', 'image/png', 6, '图片大小 6.00MB 超过限制 5MB'],
    ['deepseek-v3.2', 'a.png', 'image/png', 1, '此模型不支持图片'],
    ['gpt-5.5', 'README', '', 1, '不支持的文档格式: .readme'],
    ['gemini-3.5-flash', 'A.MOV', 'video/quicktime', 900, undefined],
  ])('%s judges %s', (id, name, type, megabytes, reason) => {
    expect(checkFileForModel(id, { name, type, size: megabytes * 2 ** 20 })).toEqual({
      supported: !reason,
      reason,
    });
  });

  it('take from a delivered catalogue only what it says', () => {
    const models = [{ id: 'gpt-5.5', name: '新', capabilities: { limits: { maxImageSize: 1 } } }];
    expect(getModelFileCapabilities('parlo-gpt-5.5', { ...defaultTextModelCatalog, models })).toMatchObject({
      name: '新',
      supports: { video: true },
      limits: { maxImageSize: 1, maxFileSize: 512 },
    });
  });
});
