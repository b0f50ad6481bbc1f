import type { CSSProperties, MouseEvent, ReactNode, Ref } from 'react';
import { dropHeldEnter } from '../keys';
import './button.css';

export interface ButtonProps {
  variant?: 'primary' | 'secondary' | 'ghost' | 'danger' | 'rec';
  size?: 'sm' | 'md' | 'lg';
  /** Shows a spinner; the button takes no clicks meanwhile. */
  loading?: boolean;
  /** Says 生成, and orders. It hears no press in the first 0.6 s that it is there. */
  generates?: boolean;
  iconLeft?: ReactNode;
  iconRight?: ReactNode;
  disabled?: boolean;
  type?: 'button' | 'submit' | 'reset';
  /** The id of the form that it submits from outside. */
  form?: string;
  title?: string;
  className?: string;
  style?: CSSProperties;
  autoFocus?: boolean;
  'aria-label'?: string;
  'aria-haspopup'?: 'dialog' | 'menu';
  'aria-expanded'?: boolean;
  'data-testid'?: string;
  onClick?: (event: MouseEvent<HTMLButtonElement>) => void;
  ref?: Ref<HTMLButtonElement>;
  children?: ReactNode;
}

export function Button({
  variant = 'primary',
  size = 'md',
  loading = false,
  generates = false,
  iconLeft,
  iconRight,
  className,
  type = 'button',
  onClick,
  children,
  ...rest
}: ButtonProps) {
  const classes = ['cx-btn', `cx-btn-${variant}`];
  if (size !== 'md') classes.push(`cx-btn-${size}`);
  if (loading) classes.push('cx-btn-loading');
  if (generates) classes.push('cx-generates');
  if (className) classes.push(className);
  return (
    <button
      {...rest}
      type={type}
      className={classes.join(' ')}
      aria-busy={loading || undefined}
      onClick={loading ? undefined : onClick}
      onKeyDown={dropHeldEnter}
    >
      {loading ? <span className="cx-btn-spin" aria-hidden /> : iconLeft && <Icon>{iconLeft}</Icon>}
      {children}
      {iconRight && <Icon>{iconRight}</Icon>}
    </button>
  );
}

function Icon({ children }: { children: ReactNode }) {
  return (
    <span className="cx-btn-icon" aria-hidden>
      {children}
    </span>
  );
}
