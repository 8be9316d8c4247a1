/** Tools and warranties as the crew sees them. */
import './equipment/mine'
import './warranty/mine'
