import { ChevronDown } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
import type { ConsoleMenu } from '../../records';
import { ControlChip } from '../../shell/ControlChip';
import { useConsoleMenu } from '../../store';
import styles from './menu.module.css';

interface ChoiceChipProps {
  menu?: ConsoleMenu;
  open: boolean;
  onOpenChange(open: boolean): void;
  /** The name of the setting that the menu chooses. */
  heading: string;
  title?: string;
  icon?: ReactNode;
  label: string;
  /** Stands behind the label. */
  marks?: ReactNode;
  items: readonly MenuItem[];
  /** The least width of the menu, in pixels. */
  minWidth?: number;
  className?: string;
}

const holdsChoice = (item: MenuItem): boolean => !!item.selected || !!item.children?.some(holdsChoice);

/** The button of one of the console's menus. */
export function MenuChip(props: Omit<ChoiceChipProps, 'open' | 'onOpenChange'> & { menu: ConsoleMenu }) {
  return <ChoiceChip {...props} {...useConsoleMenu(props.menu)} />;
}

export function ChoiceChip({
  menu,
  heading,
  title = heading,
  icon,
  label,
  marks,
  items,
  minWidth,
  className = styles.chip,
  open,
  onOpenChange,
}: ChoiceChipProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  return (
    <>
      <ControlChip
        ref={setAnchor}
        title={title}
        data-menu={menu}
        className={className}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => onOpenChange(!open)}
      >
        {icon}
        <span>{label}</span>
        {marks}
        <ChevronDown data-chevron aria-hidden />
      </ControlChip>
      <DropdownMenu
        open={open}
        onClose={() => onOpenChange(false)}
        anchorEl={anchor}
        placement="top"
        gap={10}
        minWidth={minWidth}
        className={styles.menu}
        aria-label={heading}
        items={[{ key: 'heading', header: true, label: heading }, ...items]}
        startKey={items.find(holdsChoice)?.key}
      />
    </>
  );
}
