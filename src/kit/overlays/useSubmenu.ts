import { useEffect, useRef, useState } from 'react';

/** The time that the pointer has to reach a submenu. */
const graceMs = 150;

/** Which submenu of a menu is open: at most one. */
export function useSubmenu() {
  const [submenu, setSubmenu] = useState<{ key: string; focusFirst: boolean }>();
  const closing = useRef<ReturnType<typeof setTimeout>>(undefined);
  const keep = () => clearTimeout(closing.current);
  useEffect(() => () => clearTimeout(closing.current), []);
  return {
    isOpen: (key: string) => submenu?.key === key,
    focusFirst: submenu?.focusFirst ?? false,
    open(key: string, { focusFirst = false } = {}) {
      keep();
      setSubmenu({ key, focusFirst });
    },
    close() {
      keep();
      setSubmenu(undefined);
    },
    closeSoon() {
      keep();
      closing.current = setTimeout(() => setSubmenu(undefined), graceMs);
    },
    /** The pointer is back, or has reached the submenu. */
    keep,
  };
}
