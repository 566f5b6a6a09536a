import styles from '@/accounts/OrDivider.module.css'

/** A word between two ways to do the same. */
export const OrDivider = ({ children }: { children: string }) => <p className={styles.divider}>{children}</p>
