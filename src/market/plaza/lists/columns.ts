import type { Density } from '../preferences';

/** From each of these widths on there is one column more than two. */
const steps = [560, 860, 1180, 1500, 1860, 2220];
const more: Record<Density, number> = { loose: -1, normal: 0, dense: 1 };

export const columnsFor = (width: number, density: Density = 'normal'): number =>
  2 + steps.filter(step => width >= step).length + (width >= 560 ? more[density] : 0);
