import { Minus, Plus } from 'lucide-react';
import { useRef } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { propertyChannels, withPropertyChannels } from '../../../animation/channels';
import { hasPropertyKeyframes } from '../../../animation/readKeyframes';
import { useEditor } from '../../../core/hooks/useEditor';
import { getGraphicDefinition } from '../../../graphics/graphicRegistry';
import { DEFAULT_GRAPHIC_STROKE_WIDTH } from '../../../graphics/shapes';
import type { GraphicElement } from '../../../model/elements';
import { readNumberParam } from '../../../model/params';
import type { ParamDefinition } from '../../../params/definitions';
import { Section, SectionContent, SectionHeader } from '../../../ui/Section';
import { ElementParamRows } from '../params/ElementParamsSection';
import { type ElementProps, useCommittedElement } from '../params/useElementPreviewEdit';
import styles from './sections.module.css';

export function GraphicParamsSection(props: ElementProps<GraphicElement>) {
  const { name, params } = getGraphicDefinition(props.element);
  const strokeParams = params.filter(({ group }) => group === 'stroke');
  return (
    <>
      <Section collapsible sectionKey={`${props.element.id}:graphic`}>
        <SectionHeader>{name}</SectionHeader>
        <SectionContent>
          <ElementParamRows {...props} params={params.filter(({ group }) => group !== 'stroke')} />
        </SectionContent>
      </Section>
      {strokeParams.length > 0 && <GraphicStrokeSection {...props} params={strokeParams} />}
    </>
  );
}

function GraphicStrokeSection(props: ElementProps<GraphicElement> & { params: ParamDefinition[] }) {
  const { timeline } = useEditor();
  const { trackId, element } = props;
  // The committed one: a width that is being typed passes through 0, and must not switch its own field off.
  const { params, animations } = useCommittedElement(props);
  const property = { animations, propertyPath: 'strokeWidth' };
  const width = { base: readNumberParam(params, 'strokeWidth', 0), channels: propertyChannels(property) };
  const isOn = width.base > 0 || hasPropertyKeyframes(property);
  const lastWidth = useRef({ base: DEFAULT_GRAPHIC_STROKE_WIDTH, channels: {} });

  // The width's keyframes go and come back with it, or they would draw a stroke that is off.
  function toggle() {
    if (isOn) lastWidth.current = width;
    const { base, channels } = isOn ? { base: 0, channels: {} } : lastWidth.current;
    const patch = { params: { strokeWidth: base }, animations: withPropertyChannels(property, channels) };
    timeline.updateElements({ updates: [{ trackId, elementId: element.id, patch }] });
  }
  return (
    <Section collapsible defaultOpen={isOn} sectionKey={`${element.id}:stroke`}>
      <SectionHeader
        trailing={
          <IconButton size="sm" label={isOn ? '移除描边' : '添加描边'} onClick={toggle}>
            {isOn ? <Minus /> : <Plus />}
          </IconButton>
        }
      >
        描边
      </SectionHeader>
      <SectionContent>
        <div className={styles.switchable} inert={!isOn}>
          <ElementParamRows {...props} />
        </div>
      </SectionContent>
    </Section>
  );
}
