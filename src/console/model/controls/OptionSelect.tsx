import { Select } from '@/kit/overlays/Select';
import type { LabelledValue } from '../records';
import { Field } from './fields';

interface OptionSelectProps {
  label: string;
  value: string;
  options: readonly LabelledValue[];
  onChange(value: string): void;
}

export function OptionSelect({ label, ...select }: OptionSelectProps) {
  return (
    <Field label={label}>
      <Select {...select} aria-label={label} placeholder={select.value} />
    </Field>
  );
}
