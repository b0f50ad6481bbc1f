import { Zap } from 'lucide-react';
import chips from '../editor/chips.module.css';

interface QuickFunctionChipProps {
  name: string;
  description: string;
  onClear(): void;
}

/** The chosen slash command, as the editor's leading chip. */
export function QuickFunctionChip({ name, description, onClear }: QuickFunctionChipProps) {
  return (
    <span className={chips.chip} data-look="capsule" title={description}>
      <span className={chips.preview}>
        <Zap size={12} />
      </span>
      <span className={chips.label} data-long>
        {name}
      </span>
      <button
        type="button"
        className={chips.remove}
        aria-label={`移除 ${name}`}
        onMouseDown={event => event.preventDefault()}
        onClick={onClear}
      />
    </span>
  );
}
