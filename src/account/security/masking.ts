export const maskPhone = (phone: string) => `${phone.slice(0, 3)}****${phone.slice(-4)}`;

export const maskEmail = (email: string) => email.replace(/^(.).*?(?=@|$)/, '$1***');
