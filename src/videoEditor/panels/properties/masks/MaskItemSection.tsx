import { Trash2 } from 'lucide-react';
import { IconButton } from '@/kit/controls/IconButton';
import { useEditor } from '../../../core/hooks/useEditor';
import { getMaskDefinition } from '../../../masks/maskRegistry';
import type { ElementRef } from '../../../model/elements';
import { MirrorIcon } from '../../../ui/icons';
import { Section, SectionContent, SectionHeader } from '../../../ui/Section';
import { type MaskEdit, MaskParamsForm } from './MaskParamsForm';
import styles from './masks.module.css';

export function MaskItemSection({ trackId, elementId, ...edit }: ElementRef & MaskEdit) {
  const { timeline } = useEditor();
  const { id: maskId, type, params } = edit.mask;
  const definition = getMaskDefinition(type);
  const { name, icon } = definition;
  const buttons = (
    <>
      <IconButton
        size="sm"
        label={`切换${name}蒙版反转`}
        title="反转"
        aria-pressed={params.inverted}
        active={params.inverted}
        className={styles.invert}
        onClick={() => timeline.toggleMaskInverted({ trackId, elementId, maskId })}
      >
        <MirrorIcon />
      </IconButton>
      <IconButton
        size="sm"
        label={`移除${name}蒙版`}
        onClick={() => timeline.removeMask({ trackId, elementId, maskId })}
      >
        <Trash2 />
      </IconButton>
    </>
  );
  return (
    <Section sectionKey={`mask-item:${maskId}`}>
      <SectionHeader leading={<icon.icon size={14} strokeWidth={icon.strokeWidth} />} trailing={buttons}>
        {name}
      </SectionHeader>
      <SectionContent>
        <MaskParamsForm {...edit} definition={definition} />
      </SectionContent>
    </Section>
  );
}
