export interface AccountProfile {
  nickname: string;
  avatarUrl: string;
  /** Masked by the gateway. */
  phone: string;
  email: string;
}

export interface AccountCredits {
  /** Available credit, in yuan. */
  balance: number | null;
  balanceUpdatedAt: string;
}

export interface AccountPlan {
  planName: string;
  planExpiresAt: string;
  /** Beans are the credit unit of the gateway's plans. */
  remainingBeans: number | null;
  /** The gateway asks for the plan and its beans to be shown. */
  showBeansInfo: boolean;
}

/** The user's gateway account as it may be shown; it never holds the key. */
export interface KessamAccount extends AccountProfile, AccountCredits, AccountPlan {
  ok: boolean;
  /** HTTP status of the account request; 0 when it was not answered. */
  status: number;
}

/** What to call the account: its nickname, else its phone number, else its e-mail address. */
export function accountDisplayLabel({ nickname, phone, email }: Partial<AccountProfile>, fallback = ''): string {
  return nickname?.trim() || phone?.trim() || email?.trim() || fallback;
}
