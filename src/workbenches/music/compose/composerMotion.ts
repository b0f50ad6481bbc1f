import { prefersReducedMotion } from '@/kit/reducedMotion';

const shake = { transform: [0, -5, 5, -3, 3, 0].map(x => `translateX(${x}px)`) };
const press = { transform: ['scale(1)', 'scale(0.97)', 'scale(1)'] };

export function playPress(button: Element): void {
  if (!prefersReducedMotion()) button.animate(press, 160);
}

/** Leads the eye to the fields that are refused. */
export function showRefusedFields(form: Element): void {
  const fields = form.querySelectorAll('[data-invalid]');
  const isCalm = prefersReducedMotion();
  fields[0]?.scrollIntoView({ block: 'center', behavior: isCalm ? 'auto' : 'smooth' });
  if (isCalm) return;
  for (const field of fields) field.animate(shake, 320);
}
