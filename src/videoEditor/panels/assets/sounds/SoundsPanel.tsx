/*
 * The sounds tab: import button and search bar on top, with the studio's effects or the saved
 * sounds below. Both lists follow the one search text in the sounds store, so it survives a change
 * of tab. The saved sounds are loaded on mount, whichever tab is open, because the rows of either
 * list show whether a sound is saved.
 */
import { useEffect, useState } from 'react';
import { chooseFiles } from '@/kit/chooseFiles';
import type { WorkbenchBridge } from '../../../bridge/bridgeClient';
import { useMediaImport } from '../../../media/import/useMediaImport';
import { EditorTabs } from '../../../ui/EditorTabs';
import { PanelView } from '../../../ui/PanelView';
import { useAssetPanelStore } from '../../assetPanelStore';
import shared from '../assets.module.css';
import { ImportButton } from '../hostImport/ImportButton';
import { SearchField } from '../SearchField';
import { SavedSoundsList } from './SavedSoundsList';
import { SoundEffectsList } from './SoundEffectsList';
import { useSavedSoundsStore } from './savedSoundsStore';
import { useSoundsStore } from './soundsStore';

/** Imported sounds are media of the cut, so the media tab shows them. */
function SoundImportButton({ bridge }: { bridge?: WorkbenchBridge }) {
  const { processFiles, isProcessing } = useMediaImport();
  async function importFiles(files: File[]) {
    // Only the first imported sound is revealed, however many were chosen. If the import yields
    // nothing, `first` is undefined and no reveal is requested.
    const [first] = await processFiles({ files });
    if (first) useAssetPanelStore.getState().requestRevealMedia(first.id);
  }
  return (
    <ImportButton
      bridge={bridge}
      kind="audio"
      disabled={isProcessing}
      onFilesSelected={importFiles}
      onImportFromDevice={() => chooseFiles('audio/*', importFiles, { multiple: true })}
    />
  );
}

function SoundSearchBar() {
  // The text as typed, with its spaces; the store derives the trimmed query from it.
  const query = useSoundsStore(state => state.searchQuery);
  const setQuery = useSoundsStore(state => state.setSearchQuery);
  return <SearchField placeholder="搜索音效" value={query} onChange={setQuery} />;
}

const tabs = [
  { value: 'effects', label: '音效' },
  { value: 'saved', label: '已收藏' },
];

export function SoundsPanel({ bridge }: { bridge?: WorkbenchBridge }) {
  const [tab, setTab] = useState('effects');
  // `void` drops the promise, which React would otherwise take for a cleanup function. The store
  // skips the load once it has succeeded, so opening the panel again reads only after a failure.
  useEffect(() => void useSavedSoundsStore.getState().loadSavedSounds(), []);
  return (
    <PanelView
      contentClassName={shared.tabbed}
      actions={
        <>
          <SoundImportButton bridge={bridge} />
          <SoundSearchBar />
        </>
      }
    >
      <EditorTabs variant="underline" tabs={tabs} value={tab} onChange={setTab} />
      {tab === 'effects' ? <SoundEffectsList bridge={bridge} /> : <SavedSoundsList />}
    </PanelView>
  );
}
