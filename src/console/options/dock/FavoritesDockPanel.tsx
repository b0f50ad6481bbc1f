import { PromptFavorites } from '../favorites/PromptFavorites';
import { usePlazaFavorites } from '../favorites/plazaFavorites';
import { buildDockFavoritesView, isDockModuleDisabled } from '../favorites/rules';
import type { PanelControl } from '../panels/useConsolePanels';
import { DockFrame } from './DockFrame';
import styles from './dock.module.css';
import type { DockModule } from './modules';

interface FavoritesDockPanelProps {
  module: DockModule;
  control: PanelControl;
  /** Why no words can join the prompt now. */
  refusal?: string;
  onAppendPrompt(text: string): void;
}

const emptyHint = '还没有收藏：在创作广场收藏这类提示词后可用';

/** A module that has favourites only. It holds no choice: a favourite's words join the prompt, where the user sees them. */
export function FavoritesDockPanel({ module, control, refusal, onAppendPrompt }: FavoritesDockPanelProps) {
  const favorites = usePlazaFavorites();
  const view = buildDockFavoritesView(favorites, module);
  if (!view) return null;
  return (
    <DockFrame
      module={module}
      control={control}
      refusal={isDockModuleDisabled(favorites.grouped, module) ? emptyHint : refusal}
    >
      <div className={styles.page}>
        <PromptFavorites
          view={view}
          isActive={() => false}
          onSelect={({ prompt }) => {
            onAppendPrompt(prompt ?? '');
            control.onClose();
          }}
        />
      </div>
    </DockFrame>
  );
}
