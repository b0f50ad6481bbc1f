/*
 * Collects what an export can't carry over and words it for the user. The list is filled while a
 * draft is built, either with a single kind and name or by looking through an exported element for
 * features that get lost. Reading it back groups the names by kind in the order of the labels, and
 * each group can then be turned into one line of text.
 */
import { keysOf } from '@/common/keysOf';
import { listAnimatedPropertyRows } from '../../animation/readKeyframes';
import { EDITOR_DEFAULTS } from '../../model/defaults';
import { isMaskableElement, isVisualElement, type TimelineElement } from '../../model/elements';
import { resolveBlendMode } from '../../model/params';
import { readTextBackground, readTextParams } from '../../text/readText';

/** In the order in which the user reads them: whole clips before the features that a clip loses. */
const labels = {
  missingMedia: '素材丢失的片段',
  libraryAudio: '音效库的音频',
  sticker: '贴纸',
  graphic: '图形',
  background: '画布背景',
  effectTrack: '特效轨道',
  transition: '转场',
  effects: '片段特效',
  colorAdjust: '调色',
  masks: '蒙版',
  animations: '关键帧动画',
  blendMode: '混合模式',
  pitch: '变速后的音调',
  font: '字体（改用默认字体）',
  textPlace: '左对齐、右对齐文字的准确位置',
  textSpacing: '字间距和行高',
  strikeThrough: '删除线',
  textBackground: '文字背景的圆角、边距和偏移',
};

/**
 * Derived from the labels, so a new kind needs a label, and its place there decides where it is
 * shown.
 */
export type DroppedKind = keyof typeof labels;

export interface DroppedFeature {
  kind: DroppedKind;
  /**
   * In the order of adding, with repeats: each stands for one place in the cut.
   */
  names: string[];
}

export class DroppedFeatureList {
  private readonly names = new Map<DroppedKind, string[]>();

  add(kind: DroppedKind, name: string): void {
    const names = this.names.get(kind) ?? [];
    names.push(name);
    this.names.set(kind, names);
  }

  /** Notes the features that an exported element leaves behind. */
  addFeaturesOf(element: TimelineElement): void {
    // Adds the element's name once if `holds` is truthy. A length of 0, `undefined` and `false`
    // all add nothing, so lengths can be passed directly.
    const note = (kind: DroppedKind, holds: unknown) => holds && this.add(kind, element.name);
    // Stands before the return below because sounds can be animated too.
    note('animations', listAnimatedPropertyRows({ animations: element.animations }).length);
    if (!isVisualElement(element)) return;
    // A colour value of 0 has no effect, so brightness 0 doesn't count while 5 does.
    const isAdjusted = Object.entries(element.params).some(
      ([key, value]) => key.startsWith('color.') && typeof value === 'number' && value !== 0,
    );
    note('effects', element.effects?.length);
    note('colorAdjust', isAdjusted);
    note('masks', isMaskableElement(element) && element.masks?.length);
    note('blendMode', resolveBlendMode(element) !== 'normal');
    if (element.type !== 'text') return;
    const { letterSpacing, lineHeight, textAlign, textDecoration } = readTextParams({ element });
    // Takes out the two parts that the text's material does carry, leaving in `shape` what can get
    // lost.
    const { enabled, color: _carried, ...shape } = readTextBackground({ element });
    // Without a condition, since a text's material names no font.
    this.add('font', element.name);
    note('textPlace', textAlign !== 'center');
    note('textSpacing', letterSpacing !== 0 || lineHeight !== EDITOR_DEFAULTS.text.lineHeight);
    note('strikeThrough', textDecoration === 'line-through');
    const { background } = EDITOR_DEFAULTS.text;
    // A background that is switched off loses nothing, whatever its shape. One that is on counts
    // as soon as a single value differs from the default.
    note('textBackground', enabled && keysOf(shape).some(key => shape[key] !== background[key]));
  }

  entries(): DroppedFeature[] {
    // Goes by the labels rather than the map, whose order is that of the first finds. Kinds
    // without names are left out.
    return (Object.keys(labels) as DroppedKind[]).flatMap(kind => {
      const names = this.names.get(kind);
      return names ? [{ kind, names }] : [];
    });
  }
}

const namesShown = 3;

/** Names a few elements and tells how many there are, such as "调色：海边、浪、船 等 12 处". */
export function describeDropped({ kind, names }: DroppedFeature): string {
  // Repeats are removed from the names shown but not from the count: two clips both called 浪 give
  // "浪 等 2 处".
  const shown = [...new Set(names)].slice(0, namesShown);
  const rest = names.length > shown.length ? ` 等 ${names.length} 处` : '';
  return `${labels[kind]}：${shown.join('、')}${rest}`;
}
