/*
 * Shows how many tracks are chosen and passes each press to the parent, which holds the choice
 * itself. With 3 of 12 chosen the checkbox is mixed, with 0 it is empty and with 12 it is checked.
 * Nothing can be downloaded at 0, and cancelling is blocked while saving runs.
 */
import { Button } from '@/kit/controls/Button';
import { Checkbox } from '@/kit/controls/Checkbox';
import styles from './stems.module.css';

interface StemSelectionBarProps {
  chosen: number;
  all: number;
  isSaving: boolean;
  onChooseAll(isAll: boolean): void;
  onCancel(): void;
  onSave(): void;
}

/** Above the tracks while some are chosen for an archive. */
export function StemSelectionBar(props: StemSelectionBarProps) {
  const { chosen, all, isSaving, onChooseAll, onCancel, onSave } = props;
  return (
    <div className={`cx-row ${styles.selection}`}>
      <Checkbox
        checked={chosen === all ? true : chosen > 0 && 'mixed'}
        label={`全选（已选 ${chosen} / ${all}）`}
        onChange={onChooseAll}
      />
      <Button size="sm" variant="ghost" disabled={isSaving} onClick={onCancel}>
        取消
      </Button>
      <Button size="sm" loading={isSaving} disabled={chosen === 0} onClick={onSave}>
        下载所选
      </Button>
    </div>
  );
}
