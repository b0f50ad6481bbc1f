import { ZoomIn } from 'lucide-react';
import { nextCount } from '@/console/model/modelState';
import { CameraMovementDesigner } from '@/console/movement/CameraMovementDesigner';
import { FeatureButtonsRow } from '@/console/options/FeatureButtonsRow';
import type { ConsolePanels } from '@/console/options/panels/useConsolePanels';
import { shownChoices } from '@/console/options/records';
import { ControlChip } from '@/console/shell/ControlChip';
import { setChoices, setParameters } from '../state/actions';
import type { Card } from '../state/card';
import styles from './card.module.css';
import { useCardState } from './useCardState';

function CardMovement({ card }: { card: Card }) {
  return <CameraMovementDesigner prompt={useCardState(card, 'words').words} onPromptSync={card.type} />;
}

interface CardOptionsProps {
  card: Card;
  panels: ConsolePanels;
  scale: number;
  onCycleScale(): void;
}

/** The options of a run, such as additions to the prompt and the number of results, and the card's scale. */
export function CardOptions({ card, panels, scale, onCycleScale }: CardOptionsProps) {
  const { mode, model, looks, settings } = useCardState(card, 'mode', 'model', 'looks', 'settings');
  return (
    <div className={styles.options}>
      {mode !== 'AUDIO' && (
        <FeatureButtonsRow
          panels={panels}
          choices={shownChoices(looks, looks.functionPrompt && looks.quickFunctionId)}
          textOnly={mode === 'TEXT'}
          onChange={change => setChoices(card, change)}
          extraAction={mode === 'VIDEO' && <CardMovement card={card} />}
        />
      )}
      <span className={styles.trailing}>
        {mode !== 'TEXT' && !model?.config.fixedImageCount && (
          <ControlChip
            title="每次运行生成数量：点击循环 1/2/4"
            onClick={() => setParameters(card, { count: nextCount(settings.count) })}
          >
            数量 <b>×{settings.count}</b>
          </ControlChip>
        )}
        <ControlChip title="工作台缩放，点击循环 70/80/90/100%" onClick={onCycleScale}>
          <ZoomIn aria-hidden />
          <b>{Math.round(scale * 100)}%</b>
        </ControlChip>
      </span>
    </div>
  );
}
