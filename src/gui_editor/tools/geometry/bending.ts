import { logWarning } from '@/app/logging/log'
import type { Apart, Looks, Move } from '@/engine/looks/looks'
import type { EditSession } from '@/gui_editor/session/EditSession'
import { type Step, shownStep } from '@/gui_editor/session/editState'
import type { Edit } from '@/gui_editor/session/edits'
import { useSession } from '@/gui_editor/session/useSession'

/** People and what is behind them, which then stays straight; looked for once in each step of the tool. */
export class PeopleApart {
  /** What is behind people in the next step, too, since only they move there. */
  behind?: string
  readonly #found = new Map<Step | undefined, Promise<Apart | null>>()

  constructor(readonly session: EditSession) {}

  get #step(): Step | undefined {
    const { tool } = this.session.state.value
    return tool ? shownStep(tool.work) : undefined
  }

  /** Answers null where nobody is. */
  find(): Promise<Apart | null> {
    const step = this.#step
    const known = this.#found.get(step)
    if (known) return known
    const { behind } = this
    const search = this.session
      .ask((vision) => vision.peopleApart(this.session.newFilePrefix(), behind))
      .catch((error) => {
        logWarning('People could not be told apart', error)
        return null
      })
    this.#found.set(step, search)
    // The person has gone on meanwhile: that was another picture.
    void search.then(() => this.#step === step || this.#found.delete(step))
    return search
  }
}

export interface BendingProps {
  /** With them only people move; null where all does. */
  people: PeopleApart | null
  /** What they have found; until then all moves. */
  apart: Apart | null
  onEdit: (edit: Edit | null) => void
}

/** Answers what shows the picture bent by some moves, and keeps it so. */
export function useBending({ people, apart, onEdit }: BendingProps): (moves: readonly Move[]) => void {
  const session = useSession()
  return (moves) => {
    const looks: Looks | null = moves.length ? { moves, ...(apart && { apart }) } : null
    const found = apart ? null : people?.find()
    // Whoever confirms before people are found gets them all the same.
    const finished: Edit = async () => ({ moves, apart: (await found) ?? undefined })
    const edit = looks && found ? finished : looks
    onEdit(edit)
    session.preview(edit, looks)
  }
}
