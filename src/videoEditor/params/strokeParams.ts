import type { StrokeAlign } from '../model/masks';
import type { SelectParamDefinition } from './definitions';

export const STROKE_ALIGNS: readonly StrokeAlign[] = ['inside', 'center', 'outside'];

const labels: Record<StrokeAlign, string> = { inside: '内侧', center: '居中', outside: '外侧' };

/** Where the stroke of a graphic or a mask lies on its outline. */
export const STROKE_ALIGN_PARAM: SelectParamDefinition = {
  key: 'strokeAlign',
  label: '描边位置',
  type: 'select',
  default: 'center',
  options: STROKE_ALIGNS.map(value => ({ value, label: labels[value] })),
  keyframable: false,
};
