/*
 * Decides over which channels the value of a param is spread, and cuts a value up to match. A
 * number or a discrete value has a single component, while a colour has four that are keyed side
 * by side. The layouts are constants shared by all params of a kind, so callers must not alter
 * them.
 */
import type { Interpolation } from '../model/keyframes';
import type { ElementParams, ParamValue } from '../model/params';
import type { ParamDefinition } from '../params/definitions';
import { VALUE_COMPONENT } from './channels';
import { COLOR_COMPONENT_KEYS, parseColorComponents } from './colorComponents';

export interface ChannelComponent {
  key: string;
  valueKind: 'number' | 'discrete';
  defaultInterpolation: Interpolation;
}

/** The channels in which a property keeps its keys. */
export interface ChannelLayout {
  components: readonly ChannelComponent[];
  colorSpace?: 'srgb-linear';
}

const numeric = (key: string): ChannelComponent => ({
  key,
  valueKind: 'number',
  defaultInterpolation: 'linear',
});

const numberLayout: ChannelLayout = { components: [numeric(VALUE_COMPONENT)] };
const colorLayout: ChannelLayout = {
  components: COLOR_COMPONENT_KEYS.map(numeric),
  colorSpace: 'srgb-linear',
};
const discreteLayout: ChannelLayout = {
  components: [{ key: VALUE_COMPONENT, valueKind: 'discrete', defaultInterpolation: 'step' }],
};

export function paramChannelLayout({ param }: { param: ParamDefinition }): ChannelLayout {
  if (param.type === 'number') return numberLayout;
  return param.type === 'color' ? colorLayout : discreteLayout;
}

/** A value by component; null for a colour that can't be read. */
export function splitIntoComponents(channelLayout: ChannelLayout, value: ParamValue): ElementParams | null {
  // Only the colour layout has a colorSpace, so its presence tells the two cases apart: 5 becomes
  // { value: 5 }, while a colour string becomes r, g, b and a.
  if (!channelLayout.colorSpace) return { [VALUE_COMPONENT]: value };
  return typeof value === 'string' ? parseColorComponents(value) : null;
}
