import { characterCount } from '@/common/characters';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Select } from '@/kit/overlays/Select';
import { createEngines, engineName, lyricsLimit, promptLimits } from '../../model/engines';
import { DescriptionField } from '../fields/DescriptionField';
import { FormSection } from '../fields/FormSection';
import { LyricsField } from '../fields/LyricsField';
import { StyleField } from '../fields/StyleField';
import type { SongForm } from '../fields/songForm';
import { TitleField } from '../fields/TitleField';

const models = createEngines.map(id => ({ value: id, label: engineName(id) }));

/** A new song from a description. */
export function CreateForm(form: SongForm) {
  const { draft, patch } = form;
  const isShort = draft.model === 'suno-v5' && (draft.instrumental || !draft.lyrics.trim());
  // Without lyrics, Suno takes style and description as one short text.
  const room = promptLimits['suno-v5'] - characterCount(draft.style) - 1;
  return (
    <>
      <FormSection label="音乐模型">
        <Select
          aria-label="音乐模型"
          value={draft.model}
          options={models}
          onChange={model => patch({ model })}
        />
      </FormSection>
      <DescriptionField {...form} max={isShort ? room : undefined} />
      <FormSection label="类型">
        <SegmentedControl
          aria-label="类型"
          value={draft.instrumental ? 'inst' : 'song'}
          options={[
            { value: 'song', label: '歌曲' },
            { value: 'inst', label: '纯音乐' },
          ]}
          onChange={type => patch({ instrumental: type === 'inst' })}
        />
      </FormSection>
      <StyleField {...form} />
      <TitleField {...form} placeholder="留空则由 AI 根据描述命名" />
      <LyricsField {...form} max={lyricsLimit(draft.model)} instrumental={draft.instrumental} />
    </>
  );
}
