import { useRef } from 'react'
import { logWarning } from '@/app/logging/log'
import type { StillCompositor } from '@/engine/compositor/types'
import type { Moves } from '@/engine/gpu/moves'
import type { Apart } from '@/engine/gpu/passes'
import type { Edit, EditSession } from '@/gui_editor/session/EditSession'
import { type Step, shownStep } from '@/gui_editor/session/editState'
import { useSession } from '@/gui_editor/session/useSession'

/** People and what is behind them, which then stays straight; looked for once in each step of the tool. */
export class PeopleApart {
  /** What is behind people in the next step, too, since only they move there. */
  behind?: Blob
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
      .ask((vision) => vision.peopleApart(behind))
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

/** Answers what shows the picture bent, and keeps it so. Without `changes` it is as it was. */
export function useBending({ people, apart, onEdit }: BendingProps): (moves: Moves, changes: boolean) => void {
  const session = useSession()
  const told = useRef<{ still: StillCompositor; apart: Apart | null } | null>(null)
  return (moves, changes) => {
    const found = people?.find()
    const edit: Edit | null = changes ? async (vision) => vision.warp(moves, (await found) ?? undefined) : null
    onEdit(edit)
    session.preview(edit, (still) => {
      if (told.current?.still !== still || told.current.apart !== apart) {
        still.setApart(apart)
        told.current = { still, apart }
      }
      still.setMoves(moves)
    })
  }
}
