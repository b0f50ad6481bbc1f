import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Select } from '@/kit/overlays/Select';
import { createEngines, engineName, lyricsLimit } from '../../model/engines';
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
      <DescriptionField {...form} />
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
