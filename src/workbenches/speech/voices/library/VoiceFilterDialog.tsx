import { useState } from 'react';
import type { LibraryVoice } from '@/console/model/voices/records';
import { GENDER_LABELS } from '@/console/model/voices/voiceOptions';
import { Button } from '@/kit/controls/Button';
import { Chip } from '@/kit/controls/Chip';
import { SearchInput } from '@/kit/controls/SearchInput';
import { Modal } from '@/kit/overlays/Modal';
import { Select } from '@/kit/overlays/Select';
import styles from './library.module.css';
import { emptyVoiceFilter, facetValues, toggled, type VoiceFacet, type VoiceFilter } from './voiceFilter';

interface VoiceFilterDialogProps {
  open: boolean;
  onClose(): void;
  /** The facets are those of these voices. */
  voices: readonly LibraryVoice[];
  value: VoiceFilter;
  onApply(filter: VoiceFilter): void;
}

const genders = (['female', 'male', 'neutral'] as const).map(value => ({
  value,
  label: GENDER_LABELS[value],
}));
const asOptions = (values: readonly string[]) => values.map(value => ({ value, label: value }));

export function VoiceFilterDialog(props: VoiceFilterDialogProps) {
  const { open, onClose, value, onApply } = props;
  const [draft, setDraft] = useState(value);
  const [wasOpen, setWasOpen] = useState(open);
  if (open !== wasOpen) {
    setWasOpen(open);
    // Each opening begins with the filter in use.
    if (open) setDraft(value);
  }
  const apply = () => {
    onApply(draft);
    onClose();
  };
  return (
    <Modal
      sub
      open={open}
      onClose={onClose}
      title="筛选音色"
      width={520}
      footer={
        <>
          <Button variant="secondary" onClick={() => setDraft({ ...emptyVoiceFilter, search: draft.search })}>
            重置
          </Button>
          <Button onClick={apply}>筛选</Button>
        </>
      }
    >
      <FilterFields {...props} value={draft} onApply={setDraft} />
    </Modal>
  );
}

function FilterFields({ voices, value, onApply: change }: Omit<VoiceFilterDialogProps, 'open' | 'onClose'>) {
  const valuesOf = (facet: VoiceFacet) => asOptions(facetValues(voices, facet));
  const accents = valuesOf('accents');
  const choice = (label: string, facet: 'languages' | 'accents', options: ReturnType<typeof asOptions>) => (
    <span className={styles.choice}>
      {label}
      <Select
        aria-label={label}
        value={value[facet][0] ?? ''}
        options={[{ value: '', label: '全部' }, ...options]}
        onChange={chosen => change({ ...value, [facet]: chosen ? [chosen] : [] })}
      />
    </span>
  );
  const chips = (
    label: string,
    facet: 'scenes' | 'genders' | 'ages',
    options: readonly { value: string; label: string }[],
  ) => {
    const selected: readonly string[] = value[facet];
    return (
      <fieldset className={`cx-wrap ${styles.facet}`} aria-label={label}>
        <legend>{label}</legend>
        <Chip selected={selected.length === 0} onSelect={() => change({ ...value, [facet]: [] })}>
          全部
        </Chip>
        {options.map(option => (
          <Chip
            key={option.value}
            selected={selected.includes(option.value)}
            onSelect={() => change({ ...value, [facet]: toggled(selected, option.value) })}
          >
            {option.label}
          </Chip>
        ))}
      </fieldset>
    );
  };
  const [scenes, ages] = [valuesOf('scenes'), valuesOf('ages')];
  return (
    <div className={styles.filter}>
      <SearchInput
        value={value.search}
        onChange={search => change({ ...value, search })}
        placeholder="搜索音色名称或音色ID"
      />
      <div className={styles.choices}>
        {choice('语音', 'languages', valuesOf('languages'))}
        {accents.length > 0 && choice('口音', 'accents', accents)}
      </div>
      {scenes.length > 0 && chips('场景', 'scenes', scenes)}
      {chips('性别', 'genders', genders)}
      {ages.length > 0 && chips('年龄', 'ages', ages)}
    </div>
  );
}
