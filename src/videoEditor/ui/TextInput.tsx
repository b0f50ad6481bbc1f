/*
 * Draws a text field in a frame with an optional icon, a button that shows the password and one
 * that clears the text. The value and the password's visibility belong to the caller, who hears of
 * presses through callbacks; only the focus is kept here, to decide whether the clear button
 * shows.
 */
import { Eye, EyeOff, X } from 'lucide-react';
import { type ComponentProps, type MouseEvent, type ReactNode, use, useState } from 'react';
import { classNames } from '@/kit/classNames';
import { FieldId } from '@/kit/controls/Field';
import { IconButton } from '@/kit/controls/IconButton';
import styles from './textInput.module.css';

export interface TextInputProps extends Omit<ComponentProps<'input'>, 'size'> {
  /** 28 and 32 px. */
  size?: 'sm' | 'md';
  /** A "ghost" has no well until it is pointed at. */
  variant?: 'default' | 'ghost';
  containerClassName?: string;
  /** Stands before the text. */
  icon?: ReactNode;
  showPassword?: boolean;
  /**
   * Without this callback a password field has no button to show its text.
   */
  onShowPasswordChange?: (isShown: boolean) => void;
  showClearIcon?: boolean;
  /**
   * The clear button also needs a `value` prop that isn't empty, so it doesn't appear on an
   * uncontrolled input.
   */
  onClear?: () => void;
}

/**
 * A mouse press would otherwise take the focus from the input. The blur would then remove the
 * clear button before its click arrives.
 */
const keepFocus = (event: MouseEvent) => event.preventDefault();

export function TextInput({
  type = 'text',
  size = 'sm',
  variant = 'default',
  containerClassName,
  icon,
  showPassword = false,
  onShowPasswordChange,
  showClearIcon = false,
  onClear,
  ...input
}: TextInputProps) {
  const [hasFocus, setFocus] = useState(false);
  const isPassword = type === 'password';
  // A press on the icon begins to write.
  const Frame = icon ? 'label' : 'div';
  // Props before the spread, `id` and `autoComplete`, are defaults that a caller can replace.
  // Those after it hold in any case, so the focus handlers have to call the caller's own ones
  // themselves.
  return (
    <Frame className={classNames(styles.field, containerClassName)} data-size={size} data-variant={variant}>
      {icon}
      <input
        id={use(FieldId)}
        autoComplete="off"
        {...input}
        type={isPassword && showPassword ? 'text' : type}
        onFocus={event => {
          setFocus(true);
          input.onFocus?.(event);
        }}
        onBlur={event => {
          setFocus(false);
          input.onBlur?.(event);
        }}
      />
      {isPassword && onShowPasswordChange && (
        <IconButton
          size="sm"
          label={showPassword ? '隐藏密码' : '显示密码'}
          onMouseDown={keepFocus}
          onClick={() => onShowPasswordChange(!showPassword)}
        >
          {showPassword ? <EyeOff /> : <Eye />}
        </IconButton>
      )}
      {showClearIcon && onClear && hasFocus && String(input.value ?? '') !== '' && (
        <IconButton size="sm" label="清空输入" tabIndex={-1} onMouseDown={keepFocus} onClick={onClear}>
          <X />
        </IconButton>
      )}
    </Frame>
  );
}
