import {
  Gauge,
  type LucideIcon,
  Move,
  Palette,
  Shapes,
  Sparkles,
  SquareDashed,
  Type,
  Volume2,
} from 'lucide-react';
import type { ReactNode } from 'react';
import { graphicRegistry } from '../../graphics/graphicRegistry';
import {
  type AudibleElement,
  isAudibleElement,
  isMaskableElement,
  type TextElement,
  type TimelineElement,
  type VisualElement,
} from '../../model/elements';
import type { MediaAsset } from '../../model/media';
import { elementHasSound } from '../../model/sound';
import { BLENDING_PARAM_DEFINITIONS } from '../../params/elementParams';
import { TEXT_PARAM_DEFINITIONS } from '../../params/textParams';
import { TRANSFORM_PARAM_DEFINITIONS } from '../../params/transformParams';
import { ClipEffectsList } from './effects/ClipEffectsList';
import { EffectElementProperties } from './effects/EffectElementProperties';
import { MasksTab } from './masks/MasksTab';
import { ElementParamsSection, keysOf } from './params/ElementParamsSection';
import type { ElementProps } from './params/useElementPreviewEdit';
import type { PropertyTabId } from './propertiesTabStore';
import { ApplyTextStyleToTrackButton } from './sections/ApplyTextStyleToTrackButton';
import { AudioSections } from './sections/AudioSections';
import { ColorAdjustmentsSection } from './sections/ColorAdjustmentsSection';
import { GraphicParamsSection } from './sections/GraphicSections';
import { LayerOrderSection } from './sections/LayerOrderSection';
import { SpeedSection } from './sections/SpeedSection';
import { TabHeader } from './TabHeader';

export interface PropertyTab {
  id: PropertyTabId;
  label: string;
  icon: LucideIcon;
  content(trackId: string): ReactNode;
}

export interface PropertyTabSet {
  tabs: PropertyTab[];
  defaultTab: PropertyTabId;
}

const looks: Record<PropertyTabId, Pick<PropertyTab, 'label' | 'icon'>> = {
  text: { label: '文字', icon: Type },
  transform: { label: '画面', icon: Move },
  graphic: { label: '形状', icon: Shapes },
  color: { label: '调色', icon: Palette },
  speed: { label: '速度', icon: Gauge },
  audio: { label: '音频', icon: Volume2 },
  masks: { label: '蒙版', icon: SquareDashed },
  effects: { label: '特效', icon: Sparkles },
};

function tab<Element extends TimelineElement>(
  id: PropertyTabId,
  element: Element,
  Content: (props: ElementProps<Element>) => ReactNode,
): PropertyTab {
  return { id, ...looks[id], content: trackId => <Content element={element} trackId={trackId} /> };
}

function TextTab(props: ElementProps<TextElement>) {
  return (
    <>
      <TabHeader title="文字" />
      <ElementParamsSection {...props} paramKeys={keysOf(TEXT_PARAM_DEFINITIONS)} sectionKey="text" />
      <ApplyTextStyleToTrackButton {...props} />
    </>
  );
}

function TransformTab(props: ElementProps) {
  return (
    <>
      <TabHeader title="画面" />
      <ElementParamsSection
        {...props}
        paramKeys={keysOf(TRANSFORM_PARAM_DEFINITIONS)}
        sectionKey="transform"
      />
      <ElementParamsSection {...props} paramKeys={keysOf(BLENDING_PARAM_DEFINITIONS)} sectionKey="blending" />
      <LayerOrderSection trackId={props.trackId} />
    </>
  );
}

function AudioTab(props: ElementProps<AudibleElement>) {
  return (
    <>
      <TabHeader title="音频" />
      <AudioSections {...props} />
    </>
  );
}

const buildAudioTab = (element: AudibleElement) => tab('audio', element, AudioTab);

function buildVisualTabs(element: VisualElement, mediaAssets: readonly MediaAsset[]): PropertyTab[] {
  return [
    element.type === 'text' && tab('text', element, TextTab),
    tab('transform', element, TransformTab),
    element.type === 'graphic' &&
      graphicRegistry.has(element.definitionId) &&
      tab('graphic', element, GraphicParamsSection),
    element.type !== 'text' && tab('color', element, ColorAdjustmentsSection),
    isAudibleElement(element) && tab('speed', element, SpeedSection),
    isAudibleElement(element) && elementHasSound(element, mediaAssets) && buildAudioTab(element),
    isMaskableElement(element) && tab('masks', element, MasksTab),
    tab('effects', element, ClipEffectsList),
  ].filter(entry => entry !== false);
}

export function buildPropertyTabs({
  element,
  mediaAssets,
}: {
  element: TimelineElement;
  mediaAssets: readonly MediaAsset[];
}): PropertyTabSet {
  switch (element.type) {
    case 'effect':
      return { tabs: [tab('effects', element, EffectElementProperties)], defaultTab: 'effects' };
    case 'audio':
      return { tabs: [tab('speed', element, SpeedSection), buildAudioTab(element)], defaultTab: 'audio' };
    default:
      return {
        tabs: buildVisualTabs(element, mediaAssets),
        defaultTab: element.type === 'text' ? 'text' : 'transform',
      };
  }
}
