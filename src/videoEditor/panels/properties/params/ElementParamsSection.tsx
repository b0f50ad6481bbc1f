import { type ParamDefinition, paramDependenciesHold } from '../../../params/definitions';
import { getElementBaseParams, getElementParamDefinitions } from '../../../params/elementParams';
import { Section, SectionContent } from '../../../ui/Section';
import { Fields, ParamRow } from './ParamRow';
import styles from './params.module.css';
import type { ElementProps } from './useElementPreviewEdit';
import { useParamKeyframeBinding } from './useParamKeyframeBinding';

export const keysOf = (definitions: readonly ParamDefinition[]) => definitions.map(({ key }) => key);

export function ElementParamRow(props: ElementProps & { param: ParamDefinition }) {
  const { param } = props;
  const binding = useParamKeyframeBinding(props);
  const keyframe = {
    isActive: binding.isKeyframedAtTime,
    isAnimated: binding.hasAnimatedKeyframes,
    isDisabled: !binding.isPlayheadWithinElementRange,
    onToggle: binding.toggleKeyframe,
  };
  return (
    <ParamRow
      param={param}
      value={binding.resolvedValue}
      onPreview={binding.onPreview}
      onCommit={binding.onCommit}
      onCancel={binding.onCancel}
      keyframe={param.keyframable === false ? undefined : keyframe}
    />
  );
}

export function ElementParamRows({
  params,
  ...props
}: ElementProps & { params: readonly ParamDefinition[] }) {
  return (
    <Fields>
      {params.map(param => (
        <ElementParamRow key={param.key} {...props} param={param} />
      ))}
    </Fields>
  );
}

interface ElementParamsSectionProps extends ElementProps {
  /** All of the element's without it. */
  paramKeys?: readonly string[];
  sectionKey: string;
}

export function ElementParamsSection({ paramKeys, sectionKey, ...props }: ElementParamsSectionProps) {
  const params = getElementBaseParams(props.element);
  const shown = getElementParamDefinitions(props.element).filter(
    param => (paramKeys?.includes(param.key) ?? true) && paramDependenciesHold(param, params),
  );
  return (
    <Section sectionKey={`${props.element.id}:${sectionKey}`}>
      <SectionContent className={styles.inset}>
        <ElementParamRows {...props} params={shown} />
      </SectionContent>
    </Section>
  );
}
