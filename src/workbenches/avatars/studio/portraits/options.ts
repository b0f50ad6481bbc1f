import { listImageModelOptions } from '@/generation/catalogue/groups/imageModelLists';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import type { PortraitForm, PortraitParams } from '../records';

/** An upright portrait fills the clip; from wider ones the usual driver makes black bars. */
export const ratioOptions = ['9:16', '3:4', '1:1', '16:9'] as const;
export const countOptions = [1, 2, 3, 4] as const;

/** Stored as nothing. */
export const unrestricted = '不限';
export const ageOptions = [unrestricted, '儿童', '少年', '青年', '中年', '老年'] as const;
export const genderWords = { female: '女性', male: '男性' } as const;
export const regionOptions = [
  unrestricted,
  '中国',
  '日本',
  '韩国',
  '东南亚',
  '南亚',
  '中东',
  '欧洲',
  '北美',
  '拉丁美洲',
  '非洲',
] as const;

export const maxDescriptionLength = 1000;

export interface StudioModel {
  id: string;
  name: string;
  /** As its definition names them; none when there is no choice. */
  sizes: readonly string[];
}

/** The image models that can draw every portrait the studio offers, one at a time. The best for that first. */
export function listStudioModels(): StudioModel[] {
  return listImageModelOptions().flatMap(({ modelId, displayName }) => {
    const config = getModelConfig(modelId);
    const { providers = {}, capabilities = [], supportedRatios = [], fixedImageCount } = config ?? {};
    const fits =
      providers.parlo &&
      !fixedImageCount &&
      capabilities.includes('TXT2IMG') &&
      capabilities.includes('IMG2IMG') &&
      ratioOptions.every(ratio => supportedRatios.includes(ratio));
    return fits ? { id: modelId, name: displayName, sizes: config?.supportedSizes ?? [] } : [];
  });
}

export const defaultPortraitParams = (models: readonly StudioModel[]): PortraitParams => ({
  model: models[0]?.id ?? '',
  ratio: ratioOptions[0],
  count: 2,
});

export const emptyPortraitForm = (models: readonly StudioModel[]): PortraitForm => ({
  description: '',
  params: defaultPortraitParams(models),
});

/** The option whose shape is nearest to that of a picture. */
export function fittingRatio(width: number, height: number): string {
  const shape = Math.log(width / height);
  const distance = (ratio: string) => {
    const [across = 1, down = 1] = ratio.split(':').map(Number);
    return Math.abs(Math.log(across / down) - shape);
  };
  return ratioOptions.reduce(
    (best, ratio) => (distance(ratio) < distance(best) ? ratio : best),
    ratioOptions[0],
  );
}
