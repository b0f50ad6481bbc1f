/*
 * Builds effects that are drawn with a single CSS filter function, whose strength is one `amount`
 * param in percent. The table at the end holds what differs between them, and each entry is turned
 * into a full definition when the module loads.
 */
import { readNumberParam } from '../model/params';
import { formatNumber } from '../params/formatNumber';
import type { EffectDefinition } from './records';

export function buildCssFilterEffect({
  type,
  name,
  keywords,
  cssFunction,
  defaultAmount,
}: {
  type: string;
  name: string;
  keywords: string[];
  /**
   * Goes into the filter string as it is, so it must name a CSS filter function that takes a
   * percentage.
   */
  cssFunction: string;
  defaultAmount: number;
}): EffectDefinition {
  return {
    type,
    name,
    keywords,
    scope: ['element'],
    params: [
      { key: 'amount', label: '强度', type: 'number', default: defaultAmount, min: 0, max: 100, step: 1 },
    ],
    renderer: {
      kind: 'filter',
      buildFilter({ effectParams }) {
        const amount = readNumberParam(effectParams, 'amount', defaultAmount);
        // Null at 0, where these functions would change nothing.
        return amount > 0 ? `${cssFunction}(${formatNumber({ value: amount })}%)` : null;
      },
    },
  };
}

export const filterEffects = [
  {
    type: 'grayscale',
    name: '黑白',
    keywords: ['grayscale', 'mono', '黑白', '灰度', '去色'],
    cssFunction: 'grayscale',
    defaultAmount: 100,
  },
  {
    type: 'sepia',
    name: '怀旧',
    keywords: ['sepia', 'vintage', '怀旧', '复古', '老照片'],
    cssFunction: 'sepia',
    defaultAmount: 80,
  },
  {
    type: 'invert',
    name: '反色',
    keywords: ['invert', 'negative', '反色', '负片'],
    cssFunction: 'invert',
    defaultAmount: 100,
  },
].map(buildCssFilterEffect);
