import type { ReactNode } from 'react';

/** One widget of the gallery with its states side by side. */
export function Specimen({
  name,
  wide = false,
  children,
}: {
  name: string;
  wide?: boolean;
  children: ReactNode;
}) {
  return (
    <section className={wide ? 'specimen wide' : 'specimen'} aria-label={name}>
      <h3>{name}</h3>
      <div className="specimen-states">{children}</div>
    </section>
  );
}
