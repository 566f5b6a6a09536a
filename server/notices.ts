import type { Database } from '@server/database'

export interface Notice {
  title: string
  body: string
  jobId: string
}

/** What people are told about; it waits until one of their pages is there. */
export class NoticeBox {
  readonly #database: Database
  readonly #deliver: (uid: string, notice: Notice) => boolean

  constructor(database: Database, deliver: (uid: string, notice: Notice) => boolean) {
    this.#database = database
    this.#deliver = deliver
  }

  put(uid: string, notice: Notice): void {
    this.#database.run('INSERT INTO notices (uid, content) VALUES (?, ?)', uid, JSON.stringify(notice))
    this.#database.afterCommit(() => this.deliverAll(uid))
  }

  deliverAll(uid: string): void {
    for (const { id, content } of this.#database.all<{ id: number; content: string }>(
      'SELECT id, content FROM notices WHERE uid = ? ORDER BY id',
      uid,
    )) {
      if (!this.#deliver(uid, JSON.parse(content))) return
      this.#database.run('DELETE FROM notices WHERE id = ?', id)
    }
  }
}
