/*
 * Puts a dock panel together from its frame, the tabs of preset cards and the summary of the
 * choice. `DockTabs` gathers the shipped presets, the user's own and the favourites, and marks the
 * card whose id equals `selectedId`. The choice itself belongs to the caller and changes through
 * `onSelect`. Editing a preset and importing a favourite both set a draft, which opens the editor;
 * saving leads to the custom tab.
 */
import { useState } from 'react';
import { type Tab, Tabs } from '@/kit/controls/Tabs';
import { CustomPresetEditor } from '../custom/CustomPresetEditor';
import { askToShare, CustomPresets } from '../custom/CustomPresets';
import { draftOfFavorite, type PresetDraft } from '../custom/drafts';
import { usePresetSharing } from '../custom/usePresetSharing';
import { PromptFavorites } from '../favorites/PromptFavorites';
import { usePlazaFavorites } from '../favorites/plazaFavorites';
import { buildDockFavoritesView } from '../favorites/rules';
import type { PanelControl } from '../panels/useConsolePanels';
import { noChoices } from '../records';
import { nameOfChoice } from '../sources/mergedPrompts';
import { useConsoleOptionSources } from '../sources/optionSources';
import { ChoiceSummary } from './ChoiceSummary';
import { DockFrame } from './DockFrame';
import styles from './dock.module.css';
import { useDockPresets } from './dockPresetsStore';
import { isEmptyPresetId, type PresetModule, presetFields } from './modules';
import { PresetCard } from './PresetCard';

interface DockPanelProps {
  module: PresetModule;
  control: PanelControl;
  selectedId: string;
  /**
   * Also called to drop the choice, then with the module's empty id.
   */
  onSelect(id: string): void;
}

/** The film filters, the styles or the functions: the shipped ones, the user's own, and favourites from the plaza. */
export function DockPanel({ control, ...props }: DockPanelProps) {
  const { module, selectedId } = props;
  const name = useConsoleOptionSources(({ mergedPrompts }) =>
    nameOfChoice(mergedPrompts, module, selectedId),
  );
  // An empty choice has a name too, so it is turned into `undefined` here; otherwise the button
  // would look switched on.
  return (
    <DockFrame module={module} control={control} chosen={isEmptyPresetId(selectedId) ? undefined : name}>
      <DockTabs {...props} />
      <ChoiceSummary module={module} selectedId={selectedId} />
    </DockFrame>
  );
}

type TabId = 'presets' | 'custom' | 'favorites';

const tabs: Tab<TabId>[] = [
  { value: 'presets', label: '预置' },
  { value: 'custom', label: '自定义' },
  { value: 'favorites', label: '收藏' },
];

function DockTabs({ module, selectedId, onSelect }: Omit<DockPanelProps, 'control'>) {
  // The list begins with the module's empty preset, so the first card is the one for no choice.
  const { options } = useDockPresets()[module];
  const field = presetFields[module];
  // A preset's `category` holds the field name from `presetFields`, not the module's name. The
  // list is empty as long as there are no custom options.
  const customs =
    useConsoleOptionSources(sources => sources.customOptions)?.filter(({ category }) => category === field) ??
    [];
  const favorites = buildDockFavoritesView(usePlazaFavorites(), module);
  // Undefined without a marketplace, in which case the editor gets no `onShare` either.
  const sharing = usePresetSharing(module, customs);
  // The editor is open exactly while there is a draft.
  const [draft, setDraft] = useState<PresetDraft>();
  // The initializer runs on the first render only: the panel opens on the tab that holds the
  // choice, and a later choice doesn't pull the user to another tab. Own presets are looked at
  // before favourites; an id found in neither leads to the shipped ones.
  const [tab, setTab] = useState<TabId>(() => {
    if (customs.some(({ id }) => id === selectedId)) return 'custom';
    return favorites?.items?.some(({ id }) => id === selectedId) ? 'favorites' : 'presets';
  });
  // With `a` chosen, a click on `b` passes on `b`, while a second click on `a` passes on the
  // field's entry in `noChoices`.
  const toggle = (id: string) => onSelect(id === selectedId ? noChoices[field] : id);

  // The page is keyed by the tab, so switching tabs mounts it anew. The editor stands outside of
  // that element and keeps its state when the tab changes.
  return (
    <>
      <Tabs
        value={tab}
        tabs={tabs.filter(({ value }) => value !== 'favorites' || favorites)}
        onChange={setTab}
      />
      <div key={tab} className={styles.page}>
        {tab === 'presets' && (
          <div className={styles.cards}>
            {options.map(({ id, ...option }) => (
              <PresetCard key={id} {...option} active={id === selectedId} onClick={() => toggle(id)} />
            ))}
          </div>
        )}
        {tab === 'custom' && (
          <CustomPresets
            presets={customs}
            selectedId={selectedId}
            sharing={sharing}
            onSelect={toggle}
            onEdit={setDraft}
          />
        )}
        {tab === 'favorites' && favorites && (
          <PromptFavorites
            view={favorites}
            isActive={({ id }) => id === selectedId}
            onSelect={({ id }) => toggle(id)}
            onEditImport={favorite => setDraft(draftOfFavorite(favorite))}
          />
        )}
      </div>
      {draft && (
        <CustomPresetEditor
          module={module}
          draft={draft}
          presets={customs}
          onShare={sharing && (preset => askToShare(preset, '分享到广场', sharing))}
          onSaved={() => setTab('custom')}
          onClose={() => setDraft(undefined)}
        />
      )}
    </>
  );
}
