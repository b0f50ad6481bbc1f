import type { ButtonHTMLAttributes, ReactNode, Ref } from 'react';
import './iconButton.css';

/** Also takes a button's other attributes: pointer handlers, `aria-…`, `data-…`. */
export interface IconButtonProps extends Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'aria-label'> {
  /** The accessible name. */
  label: string;
  /** 24, 28 and 32 px. */
  size?: 'sm' | 'md' | 'lg';
  /** The selected look. */
  active?: boolean;
  ref?: Ref<HTMLButtonElement>;
  /** The icon. */
  children: ReactNode;
}

export function IconButton({
  label,
  size = 'md',
  active = false,
  className,
  type = 'button',
  ...rest
}: IconButtonProps) {
  const classes = ['cx-ibtn'];
  if (size !== 'md') classes.push(size);
  if (active) classes.push('active');
  if (className) classes.push(className);
  return <button {...rest} type={type} aria-label={label} className={classes.join(' ')} />;
}
