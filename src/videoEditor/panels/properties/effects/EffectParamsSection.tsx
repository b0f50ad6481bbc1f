import { Eye, EyeOff, Trash2 } from 'lucide-react';
import type { DragEventHandler } from 'react';
import { classNames } from '@/kit/classNames';
import { IconButton } from '@/kit/controls/IconButton';
import { getEffectDefinition } from '../../../effects/effectRegistry';
import type { ElementEffect } from '../../../model/elements';
import type { ParamValue } from '../../../model/params';
import { readParamValue } from '../../../params/definitions';
import { Section, SectionContent, SectionHeader } from '../../../ui/Section';
import { Fields, ParamRow } from '../params/ParamRow';
import styles from './effects.module.css';

interface EffectParamsSectionProps {
  effect: ElementEffect;
  previewParam(key: string): (value: ParamValue) => void;
  onCommit(): void;
  onCancel(): void;
  /** For an effect in a clip's list. */
  item?: { onToggle(): void; onRemove(): void; onDragStart: DragEventHandler };
}

export function EffectParamsSection({ effect, previewParam, item, ...edit }: EffectParamsSectionProps) {
  const definition = getEffectDefinition({ effectType: effect.type });
  if (!definition) return null;
  const { name, params } = definition;
  const buttons = item && (
    <>
      <IconButton
        size="sm"
        label={`切换${name}`}
        active={effect.enabled}
        aria-pressed={effect.enabled}
        onClick={item.onToggle}
      >
        {effect.enabled ? <Eye /> : <EyeOff />}
      </IconButton>
      <IconButton size="sm" label={`移除${name}`} onClick={item.onRemove}>
        <Trash2 />
      </IconButton>
    </>
  );
  return (
    <Section sectionKey={item && `clip-effect:${effect.id}`}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only the header drags, so that text in the fields can be selected */}
      <div draggable={item !== undefined} className={styles.grip} onDragStart={item?.onDragStart}>
        <SectionHeader trailing={buttons}>
          <span className={classNames(!effect.enabled && styles.muted)}>{name}</span>
        </SectionHeader>
      </div>
      <SectionContent className={classNames(!effect.enabled && styles.faded)}>
        <Fields>
          {params.map(param => (
            <ParamRow
              key={param.key}
              {...edit}
              param={param}
              value={readParamValue(param, effect.params)}
              onPreview={previewParam(param.key)}
            />
          ))}
        </Fields>
      </SectionContent>
    </Section>
  );
}
