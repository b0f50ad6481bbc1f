/*
 * Draws a section whose header can fold its content away. `Section` owns the open state and passes
 * it with `toggle` through context; `SectionHeader` calls `toggle`, and `SectionContent` folds by
 * the same state. For sections with a key, a map outside the components keeps the last state
 * across unmounting.
 */
import { ChevronDown } from 'lucide-react';
import { createContext, type ReactNode, useContext, useState } from 'react';
import { classNames } from '@/kit/classNames';
import { IconButton } from '@/kit/controls/IconButton';
import styles from './section.module.css';

/** Whether the user left a section open, for the page's life: choosing another element doesn't change that. */
const openByKey = new Map<string, boolean>();

/**
 * A header or content without a `Section` around it gets these values: open, and not collapsible.
 */
const SectionContext = createContext({ isOpen: true, collapsible: false, toggle: () => {} });

interface Piece {
  children?: ReactNode;
  className?: string;
}

interface SectionProps extends Piece {
  collapsible?: boolean;
  defaultOpen?: boolean;
  /** Sections of one key remember whether they were left open. */
  sectionKey?: string;
  showTopBorder?: boolean;
  showBottomBorder?: boolean;
}

export function Section({
  children,
  className,
  collapsible = false,
  defaultOpen = true,
  sectionKey,
  showTopBorder = false,
  showBottomBorder = true,
}: SectionProps) {
  // A remembered `false` must win over `defaultOpen`, hence `??` and not `||`. This is read on
  // mounting only; a later change of `defaultOpen` or `sectionKey` doesn't move the state.
  const [isOpen, setOpen] = useState((sectionKey ? openByKey.get(sectionKey) : undefined) ?? defaultOpen);
  function toggle() {
    setOpen(!isOpen);
    // Writing to the map renders nothing, so another mounted section of the same key keeps its own
    // state until it mounts anew.
    if (sectionKey) openByKey.set(sectionKey, !isOpen);
  }
  return (
    <section
      className={classNames(
        showTopBorder && styles.ruledAbove,
        showBottomBorder && styles.ruledBelow,
        className,
      )}
    >
      <SectionContext value={{ isOpen, collapsible, toggle }}>{children}</SectionContext>
    </section>
  );
}

interface SectionHeaderProps extends Piece {
  leading?: ReactNode;
  trailing?: ReactNode;
  actions?: ReactNode;
  /** For a section that doesn't collapse. */
  onClick?: () => void;
}

export function SectionHeader({
  children,
  className,
  leading,
  trailing,
  actions,
  onClick,
}: SectionHeaderProps) {
  const { isOpen, collapsible, toggle } = useContext(SectionContext);
  // In a collapsible section the title toggles and `onClick` is not called. With neither, the
  // title is a plain `div`, which the keyboard doesn't stop at.
  const press = collapsible ? toggle : onClick;
  const Title = press ? 'button' : 'div';
  return (
    <div className={classNames(styles.header, className)}>
      <Title type={press && 'button'} className={styles.title} onClick={press}>
        {leading}
        {children}
      </Title>
      {trailing}
      {collapsible && (
        <IconButton
          size="sm"
          label={isOpen ? '折叠区块' : '展开区块'}
          aria-expanded={isOpen}
          onClick={toggle}
        >
          <ChevronDown className={classNames(styles.chevron, !isOpen && styles.turned)} />
        </IconButton>
      )}
      {actions}
    </div>
  );
}

export function SectionContent({ children, className }: Piece) {
  const { isOpen, collapsible } = useContext(SectionContext);
  const content = <div className={classNames(styles.content, className)}>{children}</div>;
  if (!collapsible) return content;
  // Folded content stays mounted, so what was typed or chosen in it survives. `inert` keeps focus
  // and clicks out of it meanwhile.
  return (
    <div className={styles.fold} inert={!isOpen}>
      <div>{content}</div>
    </div>
  );
}
