import { TriangleRight } from 'lucide-react';
import { useRef } from 'react';
import { NumberField } from '@/kit/number/NumberField';
import { fieldPropsOf, useEditableValue } from '@/kit/number/useEditableValue';
import { useEditor } from '../../../core/hooks/useEditor';
import type { AudibleElement } from '../../../model/elements';
import { clamp, roundToStep } from '../../../model/numbers';
import { buildFadePatch, elementFades, type FadeSide } from '../../../model/sound';
import { type MediaTime, mediaTimeFromSeconds, mediaTimeToSeconds, ZERO_TIME } from '../../../model/time';
import { AUDIO_PARAM_DEFINITIONS } from '../../../params/elementParams';
import { formatNumber } from '../../../params/formatNumber';
import { Section, SectionContent } from '../../../ui/Section';
import { ElementParamsSection, keysOf } from '../params/ElementParamsSection';
import { parseDecimal } from '../params/numberText';
import { Field, Fields } from '../params/ParamRow';
import paramStyles from '../params/params.module.css';
import {
  type ElementProps,
  useCommittedElement,
  useElementPreviewEdit,
} from '../params/useElementPreviewEdit';
import styles from './sections.module.css';

const FADE_STEP_SECONDS = 0.1;

export function AudioSections(props: ElementProps<AudibleElement>) {
  return (
    <>
      <ElementParamsSection {...props} paramKeys={keysOf(AUDIO_PARAM_DEFINITIONS)} sectionKey="audio" />
      <Section sectionKey={`${props.element.id}:audio-fade`}>
        <SectionContent className={paramStyles.inset}>
          <Fields>
            <FadeDurationField {...props} fadeKey="fadeIn" label="淡入" />
            <FadeDurationField {...props} fadeKey="fadeOut" label="淡出" />
          </Fields>
        </SectionContent>
      </Section>
    </>
  );
}

function FadeDurationField({
  element,
  trackId,
  fadeKey,
  label,
}: ElementProps<AudibleElement> & { fadeKey: FadeSide; label: string }) {
  const { timeline } = useEditor();
  const ref = { trackId, elementId: element.id };
  const { previewUpdates, discard } = useElementPreviewEdit({ ...ref, fallback: element });
  const committed = elementFades(useCommittedElement({ element, trackId }))[fadeKey];
  const fade = elementFades(element)[fadeKey];
  const previewed = useRef(fade);
  const maxSeconds = mediaTimeToSeconds({ time: element.duration });

  function apply(duration: MediaTime) {
    discard();
    if (duration === committed) return;
    timeline.updateElements({ updates: [{ ...ref, patch: buildFadePatch(fadeKey, duration) }] });
  }
  const seconds = useEditableValue({
    displayValue: formatNumber({ value: mediaTimeToSeconds({ time: fade }), fractionDigits: 1 }),
    parse(text) {
      const value = parseDecimal(text);
      if (value === undefined) return undefined;
      const rounded = roundToStep(value, FADE_STEP_SECONDS);
      return mediaTimeFromSeconds({ seconds: clamp(rounded, 0, maxSeconds) });
    },
    onStartEditing() {
      previewed.current = fade;
    },
    onPreview(duration) {
      previewed.current = duration;
      previewUpdates(buildFadePatch(fadeKey, duration));
    },
    onCommit: () => apply(previewed.current),
    onCancel: discard,
  });

  return (
    <Field label={label}>
      <NumberField
        {...fieldPropsOf(seconds)}
        aria-label={label}
        icon={<TriangleRight className={fadeKey === 'fadeOut' ? styles.flipped : undefined} />}
        suffix="s"
        scrubRanges={[{ from: 0, to: maxSeconds, pixelsPerUnit: 40 }]}
        scrubClamp={{ min: 0, max: maxSeconds }}
        isDefault={fade === ZERO_TIME}
        onReset={() => apply(ZERO_TIME)}
      />
    </Field>
  );
}
