import { Boxes, Images, Library, RefreshCw, Workflow } from 'lucide-react';
import { useState } from 'react';
import { useToolboxList } from '@/canvas/view/toolbox/toolboxList';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { toast } from '@/kit/dialogs/toast';
import { Modal } from '@/kit/overlays/Modal';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import { assetFolderStore, recipeFolderStore } from '@/storage/library/folders/folderRegistry';
import { AssetsPane } from '../assets/AssetsPane';
import { refreshAssets, useLibraryAssets } from '../items/libraryAssets';
import { libraryNeighbours } from '../neighbours';
import { RecipesPane } from '../recipes/RecipesPane';
import { useRecipes } from '../recipes/useRecipes';
import { ToolboxPane } from '../toolbox/ToolboxPane';
import styles from './window.module.css';
import { closeLibrary, showPane, useLibraryWindow } from './windowState';

/** Also picks up what another window of the studio has filed. */
function refresh() {
  assetFolderStore.reload();
  recipeFolderStore.reload();
  sendWindowEvent('orvex_asset_recipes_changed');
  toast.success('已刷新');
  void refreshAssets();
}

function WindowContent({ onDraggingOut }: { onDraggingOut(isDragging: boolean): void }) {
  usePanelTracking('lib.assets');
  const services = libraryNeighbours.recipes;
  const assets = useLibraryAssets(state => state.libraryAssets);
  const recipes = useRecipes(services?.recipeStore);
  const toolboxes = useToolboxList().list;
  const pane = useLibraryWindow(state => (state.pane === 'recipes' && !services ? 'assets' : state.pane));
  const entries = [
    { name: 'assets', label: '素材', Icon: Images, count: assets.length },
    { name: 'recipes', label: '资产配方', Icon: Workflow, count: recipes.length },
    { name: 'toolbox', label: '工具箱', Icon: Boxes, count: toolboxes.length },
  ] as const;
  const filled = entries.find(({ name, count }) => name !== pane && count > 0);
  const emptyActions = filled ? (
    <Button variant="secondary" onClick={() => showPane(filled.name)}>
      查看 {filled.count} 个{filled.label}
    </Button>
  ) : (
    <Button variant="secondary" onClick={closeLibrary}>
      去画布
    </Button>
  );
  return (
    <>
      <nav className={styles.panes} aria-label="资产库">
        <h3 className={styles.heading}>资产库</h3>
        {entries
          .filter(({ name }) => name !== 'recipes' || services)
          .map(({ name, label, Icon, count }) => (
            <button
              key={name}
              type="button"
              className={styles.entry}
              aria-current={name === pane}
              onClick={() => showPane(name)}
            >
              <Icon />
              <span>{label}</span>
              <small>{count}</small>
            </button>
          ))}
      </nav>
      {pane === 'assets' && <AssetsPane assets={assets} emptyActions={emptyActions} onClose={closeLibrary} />}
      {pane === 'recipes' && services && (
        <RecipesPane
          recipes={recipes}
          services={services}
          emptyActions={emptyActions}
          onClose={closeLibrary}
        />
      )}
      {pane === 'toolbox' && (
        // biome-ignore lint/a11y/noStaticElementInteractions: it only watches its cards being dragged.
        <div
          className={styles.main}
          // Set once the drag moves: the browser drops a drag whose source changes at its start.
          onDrag={() => onDraggingOut(true)}
          onDragEnd={() => onDraggingOut(false)}
        >
          <ToolboxPane emptyActions={emptyActions} onRequestClose={closeLibrary} />
        </div>
      )}
      <IconButton label="刷新" title="刷新" className={styles.refresh} onClick={refresh}>
        <RefreshCw size={16} />
      </IconButton>
    </>
  );
}

/** The window in which the user manages all that is kept for reuse. */
export function AssetLibraryModal() {
  const isOpen = useLibraryWindow(state => state.isOpen);
  const [isDraggingOut, setDraggingOut] = useState(false);
  return (
    <Modal
      open={isOpen}
      onClose={closeLibrary}
      width={880}
      height={680}
      initialFocus="input"
      classNames={{
        scrim: `${styles.scrim} ${isDraggingOut ? styles.aside : ''}`,
        title: styles.title,
        body: styles.body,
      }}
      title={
        <>
          <Library size={18} />
          资产管理
        </>
      }
    >
      <WindowContent onDraggingOut={setDraggingOut} />
    </Modal>
  );
}
