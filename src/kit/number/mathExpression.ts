const operators = {
  '+': 'PLUS',
  '-': 'MINUS',
  '*': 'MULTIPLY',
  '/': 'DIVIDE',
  '(': 'LPAREN',
  ')': 'RPAREN',
} as const;

type Operator = (typeof operators)[keyof typeof operators];

export type MathToken = { type: 'NUMBER'; value: number } | { type: Operator };

export function tokenizeMathExpression(expression: string): MathToken[] {
  return (expression.match(/\d[\d.]*|\S/gu) ?? []).map((text): MathToken => {
    if (text in operators) return { type: operators[text as keyof typeof operators] };
    if (!/^\d/.test(text)) throw new Error(`Invalid character: ${text}`);
    const value = Number(text);
    if (!Number.isFinite(value)) throw new Error(`Invalid number: ${text}`);
    return { type: 'NUMBER', value };
  });
}

/** Arithmetic typed into a number field, like 1920/2. Null for no text, leftovers or overflow; throws on malformed text. */
export function evaluateMathExpression(expression: string): number | null {
  const tokens = tokenizeMathExpression(expression);
  if (tokens.length === 0) return null;

  const take = (type: Operator) => tokens[0]?.type === type && tokens.shift();

  function sum(): number {
    let value = product();
    for (;;) {
      if (take('PLUS')) value += product();
      else if (take('MINUS')) value -= product();
      else return value;
    }
  }

  function product(): number {
    let value = factor();
    for (;;) {
      if (take('MULTIPLY')) value *= factor();
      else if (take('DIVIDE')) value /= divisor();
      else return value;
    }
  }

  function divisor(): number {
    const value = factor();
    if (value === 0) throw new Error('Division by zero');
    return value;
  }

  function factor(): number {
    const token = tokens.shift();
    if (!token) throw new Error('Unexpected end of expression');
    if (token.type === 'NUMBER') return token.value;
    if (token.type === 'MINUS') return -factor();
    if (token.type !== 'LPAREN') throw new Error(`Unexpected token: ${token.type}`);
    const value = sum();
    if (!take('RPAREN')) throw new Error('Missing closing parenthesis');
    return value;
  }

  const result = sum();
  return tokens.length === 0 && Number.isFinite(result) ? result : null;
}

/** For fields, which treat malformed text like none. */
export function tryMathExpression({ input }: { input: string }): number | null {
  try {
    return evaluateMathExpression(input);
  } catch {
    return null;
  }
}
