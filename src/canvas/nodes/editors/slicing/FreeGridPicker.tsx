/*
 * Lets the user choose a number of rows and columns, by pointing at a board of cells or by typing.
 * Both ways share one chosen size, so the board lights up what is typed and the fields follow the
 * pointer. A click on a cell or Enter in a field confirms.
 */
import { type KeyboardEvent, useState } from 'react';
import { isComposingKey } from '@/kit/keys';
import { CountField } from '../../toolbar/CountField';
import styles from './slicing.module.css';

const boardSide = 8;
/**
 * Typing reaches beyond the board: at 10 columns, whole rows of it are lit.
 */
const mostTyped = 10;

/**
 * Row after row, counted from 1: index 10 is row 2, column 3.
 */
const cells = Array.from({ length: boardSide ** 2 }, (_, at) => ({
  rows: Math.floor(at / boardSide) + 1,
  cols: (at % boardSide) + 1,
}));

interface FreeGridPickerProps {
  takesFocus: boolean;
  onConfirm(rows: number, cols: number): void;
}

export function FreeGridPicker({ takesFocus, onConfirm }: FreeGridPickerProps) {
  const [chosen, setChosen] = useState({ rows: 2, cols: 2 });

  function confirmOnEnter(event: KeyboardEvent) {
    // An Enter that belongs to an input method's composition must not confirm the grid.
    if (event.key === 'Enter' && !isComposingKey(event)) onConfirm(chosen.rows, chosen.cols);
  }

  const field = { max: mostTyped, onKeyDown: confirmOnEnter };
  return (
    <fieldset aria-label="自由网格" className={`cx-panel ${styles.picker}`}>
      <div className={styles.board}>
        {cells.map(cell => (
          <button
            key={`${cell.rows}×${cell.cols}`}
            type="button"
            tabIndex={-1}
            aria-label={`${cell.rows}×${cell.cols}`}
            data-chosen={(cell.rows <= chosen.rows && cell.cols <= chosen.cols) || undefined}
            onPointerMove={() => setChosen(cell)}
            onClick={() => onConfirm(cell.rows, cell.cols)}
          />
        ))}
      </div>
      <div className={styles.counts}>
        <CountField
          {...field}
          label="行数"
          autoFocus={takesFocus}
          value={chosen.rows}
          onChange={rows => setChosen({ ...chosen, rows })}
        />
        x
        <CountField
          {...field}
          label="列数"
          value={chosen.cols}
          onChange={cols => setChosen({ ...chosen, cols })}
        />
      </div>
    </fieldset>
  );
}
