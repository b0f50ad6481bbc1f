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
  onAppendPrompt(text: string): void;
}

/** A module that has favourites only. It holds no choice: a favourite's words join the prompt, where the user sees them. */
export function FavoritesDockPanel({ module, control, onAppendPrompt }: FavoritesDockPanelProps) {
  const favorites = usePlazaFavorites();
  const view = buildDockFavoritesView(favorites, module);
  if (!view) return null;
  return (
    <DockFrame module={module} control={control} disabled={isDockModuleDisabled(favorites.grouped, module)}>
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
