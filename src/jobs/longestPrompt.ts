/** So many characters a person may write: about a page. Generators read no more, and compare each word with all they know. */
export const longestPrompt = 2000
/** What templates and styles may say around a person's own words. */
export const longestTemplate = 1000
