/*
 * Shows the media assets of the open project as a searchable, sortable list, and takes in new
 * files from drag and drop, the device picker and the canvas. Assets come from the editor core,
 * while view mode, sort order and the asset to highlight come from the asset panel store; the
 * search and type filter live here and go down to the toolbar. The ways in wired up here all end
 * in the one `processFiles`, so a single progress state serves the toolbar and the drop zone.
 * Removal goes out as a registered action and doesn't touch the list directly.
 */
import { useState } from 'react';
import { invokeAction } from '../../../actions/actionRegistry';
import type { WorkbenchBridge } from '../../../bridge/bridgeClient';
import type { EditorCore } from '../../../core/EditorCore';
import { useEditor } from '../../../core/hooks/useEditor';
import { useFileDropPicker } from '../../../media/import/useFileDropPicker';
import { useMediaImport } from '../../../media/import/useMediaImport';
import { PanelView } from '../../../ui/PanelView';
import { SelectableList } from '../../../ui/selection/SelectableList';
import { useAssetPanelStore } from '../../assetPanelStore';
import shared from '../assets.module.css';
import { ImportButton } from '../hostImport/ImportButton';
import { CanvasImportDialog } from '../hostImport/importDialogs';
import { useCanvasImport } from '../hostImport/useCanvasImport';
import { listMedia, type MediaFilter } from './listMedia';
import { MediaDropZone } from './MediaDropZone';
import { MediaList } from './MediaList';
import { MediaToolbar } from './MediaToolbar';
import styles from './media.module.css';

/**
 * Ephemeral assets are left out before anything else looks at the list, so they also don't count
 * when the panel decides whether it is empty.
 */
const visibleAssets = ({ media }: EditorCore) => media.getAssets().filter(asset => !asset.ephemeral);

/**
 * Both the starting filter and the value to return to when a highlighted asset would otherwise
 * stay hidden.
 */
const noFilter: MediaFilter = { search: '', type: 'all' };

/** The open cut's media, and the ways to bring more in. */
export function MediaPanel({ bridge }: { bridge?: WorkbenchBridge }) {
  const { project } = useEditor();
  const assets = useEditor(visibleAssets);
  const { mediaViewMode, mediaSortBy, mediaSortOrder, highlightMediaId, clearHighlight } =
    useAssetPanelStore();
  const [filter, setFilter] = useState(noFilter);
  const items = listMedia(assets, filter, { key: mediaSortBy, order: mediaSortOrder });
  const orderedIds = items.map(({ id }) => id);
  // An asset to be revealed may be filtered out, for example a sound while the type is "image".
  // Setting state during render makes React render again before it paints, now with the filter
  // cleared and the asset's id among `orderedIds`. The first test limits this to ids that exist,
  // so an unknown id leaves the filter alone.
  if (assets.some(({ id }) => id === highlightMediaId && !orderedIds.includes(id))) setFilter(noFilter);

  const { processFiles, isProcessing, progress } = useMediaImport();
  // The pickers hand over a bare array, while `processFiles` takes an object.
  const importFiles = (files: File[]) => processFiles({ files });
  const { isDragOver, openFilePicker, fileInputProps, dragProps } = useFileDropPicker({
    accept: 'image/*,video/*,audio/*',
    multiple: true,
    onFilesSelected: importFiles,
  });
  // Runs apart from `isProcessing`: the drop zone shows either as work in progress, but the
  // toolbar and import button are disabled by `isProcessing` alone.
  const isImporting = useCanvasImport(bridge, processFiles);
  const [isPicking, setPicking] = useState(false);

  // Tests `assets` and not `items`: with 5 assets and a search that matches none, the list stays
  // and shows its notice, and the drop zone doesn't appear.
  const showsDropZone = isDragOver || assets.length === 0;
  return (
    <PanelView
      {...dragProps}
      className={styles.panel}
      contentClassName={styles.content}
      data-drag-over={isDragOver || undefined}
      actions={
        <MediaToolbar filter={filter} onFilterChange={setFilter} isImporting={isProcessing}>
          <ImportButton
            bridge={bridge}
            disabled={isProcessing}
            onFilesSelected={importFiles}
            onImportFromDevice={openFilePicker}
          />
        </MediaToolbar>
      }
    >
      <input {...fileInputProps} />
      <MediaDropZone
        isVisible={showsDropZone}
        isProcessing={isProcessing || isImporting}
        progress={progress}
        onClick={openFilePicker}
        onPickFromCanvas={() => setPicking(true)}
      />
      <CanvasImportDialog
        bridge={bridge}
        open={isPicking}
        onOpenChange={setPicking}
        onFilesSelected={importFiles}
      />
      {/* The list is only hidden: a card that left the page under dragged files would never report their leaving. */}
      <SelectableList
        ariaLabel="素材"
        className={showsDropZone ? styles.hidden : styles.list}
        orderedIds={orderedIds}
        revealId={highlightMediaId}
        onRevealComplete={clearHighlight}
      >
        {items.length === 0 && !showsDropZone && <p className={shared.notice}>没有匹配的素材</p>}
        <MediaList
          items={items}
          mode={mediaViewMode}
          onRemove={assetIds =>
            invokeAction('remove-media-assets', { projectId: project.getActive().metadata.id, assetIds })
          }
        />
      </SelectableList>
    </PanelView>
  );
}
