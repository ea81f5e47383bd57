#pragma once

#include <span>

#include "kvbufp/dma.h"
#include "kvrtp/drivers.h"
#include "kvrtp/resourcePools.h"
#include "kvvarop/tDeviceInfoPrimitive.h"
#include "kvvaror/routables/tBaseRoutableRegistrar.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylR100 {

// Supervisors, experts and stored tasks ask for a resource by its name and number. A row files `count` pools
// from the number `first` on; rows of one name share out the numbers.
template <class Board>
struct tResourceRow {
    std::string_view name;
    u32 first;
    u32 (*count)(const Board& board);
    std::unique_ptr<nKvRt100::iResourcePool> (*makePool)(Board& board, u32 number,
                                                         nKvDiag100::tStatus2& status);
};

// What the drivers of both generations do alike. While the board is built, its primitives stand in pools that
// the framework finds by name; while the device is released to somebody outside, none of them exists.
class tBaseDriver : public nKvRt100::iDriver {
  public:
    void control(u32 code, nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                 nKvDiag100::tStatus2& status) final;

  protected:
    // A control as its handler sees it. The blocks that its row asks for are there, and long enough.
    struct tCall {
        nKvRt100::iControlParameterBlock* in;
        nKvRt100::iControlParameterBlock* out;
    };
    struct tControl {
        static constexpr i32 kNone = -1;  // bytes: the code needs no such block
        enum tModes { kInEveryMode, kUnlessReleased };

        u32 code;
        tModes modes;
        i32 inSize, outSize;
        void (*handle)(tBaseDriver& driver, const tCall& call, nKvDiag100::tStatus2& status);
    };
    // Turns an operation of a driver into the handler of a table row. If the operation returns a word, the
    // handler writes that into the caller's output block.
    template <auto kOperation>
    static void handleBy(tBaseDriver& driver, const tCall& call, nKvDiag100::tStatus2& status) {
        invoke(kOperation, driver, call, status);
    }
    static void checkBlock(const nKvRt100::iControlParameterBlock* block, i32 size,
                           nKvDiag100::tStatus2& status);

    // ---- What a generation adds
    virtual std::span<const tControl> getOwnControls() const = 0;
    virtual void createBoard(
        nKvDiag100::tStatus2& status) = 0;  // its objects, and with createPools their pools
    virtual void destroyBoard() = 0;        // the pools are gone by then
    virtual void registerRoutables(nKvDiag100::tStatus2& status) = 0;  // sets registrar_
    virtual bool canRelease() const = 0;
    // Creates the board's objects and pools, and registers them.
    virtual void build(nKvDiag100::tStatus2& status);

    // Tears down the device that the driver had, and takes over this one.
    void adopt(const nKvBroker100::tGUID& deviceGUID, u32 deviceID, nKvDiag100::tStatus2& status);
    void findDevice(nKvDiag100::tStatus2& status);
    void createResources(nKvDiag100::tStatus2& status);
    void registerResources(nKvDiag100::tStatus2& status);
    // Runs to its end whatever fails. The most derived class calls it in its destructor, while the board's
    // objects still exist.
    void tearDown();
    void releaseResources();  // the first half of tearDown: ends all tasks on the board

    template <class Board>
    void createPools(std::span<const tResourceRow<std::type_identity_t<Board>>> rows, Board& board,
                     nKvDiag100::tStatus2& status) {
        for (const auto& row : rows) {
            const u32 end = status.code >= 0 ? row.first + row.count(board) : 0;
            for (u32 number = row.first; number < end && status.code >= 0; ++number)
                keepPool(row.name, number, row.makePool(board, number, status), status);
        }
    }

    nKvBroker100::tGUID deviceGUID_;
    u32 deviceID_ = 0xFFFFFFFF;
    nKvRt100::tResourcePool* poolRoot_ = nullptr;  // null until initialize
    iDevice* node_ = nullptr;
    u32 productID_ = 0;
    nSylP100::tDeviceInfo deviceInfo_;
    std::unique_ptr<tBaseRoutableRegistrar> registrar_;

  private:
    struct tFiledPool {
        nKvRt100::tGeneralIdentifier identifier;
        std::unique_ptr<nKvRt100::iResourcePool> pool;
    };
    static const std::array<tControl, 6> kCommonControls;

    template <class Driver, class Result>
    static void invoke(Result (Driver::*operation)(nKvDiag100::tStatus2&), tBaseDriver& driver,
                       const tCall& call, nKvDiag100::tStatus2& status) {
        if constexpr (std::is_void_v<Result>)
            (static_cast<Driver&>(driver).*operation)(status);
        else
            call.out->writeU32((static_cast<Driver&>(driver).*operation)(status), &status.code);
    }
    template <class Driver>
    static void invoke(void (Driver::*operation)(const tCall&, nKvDiag100::tStatus2&), tBaseDriver& driver,
                       const tCall& call, nKvDiag100::tStatus2& status) {
        (static_cast<Driver&>(driver).*operation)(call, status);
    }

    const tControl* findControl(u32 code) const;
    void keepPool(std::string_view name, u32 number, std::unique_ptr<nKvRt100::iResourcePool> pool,
                  nKvDiag100::tStatus2& status);
    void destroyResources();

    void enterReleasedMode(nKvDiag100::tStatus2& status);
    void leaveReleasedMode(nKvDiag100::tStatus2& status);
    u32 getDeviceID(nKvDiag100::tStatus2&) { return deviceID_; }
    u32 getProductID(nKvDiag100::tStatus2& status);
    u32 getKind(nKvDiag100::tStatus2&) { return 1; }
    u32 isSimulated(nKvDiag100::tStatus2&) { return deviceInfo_.simulated; }

    std::unique_ptr<nKvBufD100::tHostDMAReservationStrategy> dmaStrategy_;
    std::vector<tFiledPool> pools_;
    std::unique_ptr<nKvRt100::iResourcePool> releasedPlaceholder_;
    bool isReleased_ = false;
};

}  // namespace nSylR100
